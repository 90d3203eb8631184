import { useEffect, useEffectEvent, type UIEvent } from "react";
import { formatShortDate, isSameLocalDay } from "../../core/dates/shortDateRules.ts";
import { TextButton } from "../../look/controls/Button.tsx";
import { Skeleton } from "../../look/status/Skeleton.tsx";
import type { Message } from "../../records/message.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { PersonRow } from "./PersonRow.tsx";
import { loadReadersPage, messageReaders, showReaders } from "./readersState.ts";

interface ReadersListProps {
  message: Message;
  /** How many have read or viewed it. The list is read again when this changes. */
  count: number;
  assetToken: string;
}

const NEXT_PAGE_PX = 80;
const MOST_PLACEHOLDERS = 4;

/** The content of a popover with the class `peoplePopover`. */
export function ReadersList({ message, count, assetToken }: ReadersListProps) {
  const app = useApp();
  const held = useSlice(messageReaders, (state) => state.byMessage[message.id]);
  const show = useEffectEvent(() => showReaders(app, message, count));
  useEffect(() => show(), [message.id, count]);

  const { readers = [], readCount = count, nextCursor = "", request = { cursor: "", error: "" } } = held ?? {};
  const loading = request !== null && !request.error;
  const loadPage = (cursor: string) => void loadReadersPage(app, message, count, cursor);

  function loadNearEnd({ currentTarget: list }: UIEvent) {
    if (nextCursor && !request && list.scrollHeight - list.scrollTop - list.clientHeight <= NEXT_PAGE_PX)
      loadPage(nextCursor);
  }

  return (
    <>
      <h3>
        Прочитали <span>{readCount}</span>
      </h3>
      <ul className="scrolls" tabIndex={0} aria-label={`Прочитали ${readCount}`} onScroll={loadNearEnd}>
        {readers.map((person) => (
          <PersonRow
            key={person.user_id}
            person={person}
            assetToken={assetToken}
            detail={formatReadTime(person.read_at)}
          />
        ))}
        {loading &&
          readers.length === 0 &&
          Array.from({ length: Math.min(count, MOST_PLACEHOLDERS) }, (_, index) => (
            <li key={index} className="personRow" title="Загрузка">
              <Skeleton round />
              <Skeleton width="60%" />
            </li>
          ))}
      </ul>
      {request?.error && (
        <p role="alert">
          {request.error} <TextButton onClick={() => loadPage(request.cursor)}>Повторить</TextButton>
        </p>
      )}
      {!request && readers.length === 0 && <p>Пока никто не прочитал</p>}
      {nextCursor && !request?.error && <p>{loading ? "Загрузка…" : "Прокрутите, чтобы показать ещё"}</p>}
    </>
  );
}

function formatReadTime(time = ""): string {
  const text = formatShortDate(time, { includeTime: true });
  return text && isSameLocalDay(new Date(time), new Date()) ? `Сегодня, ${text}` : text;
}
