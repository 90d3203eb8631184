import { useMemo, useState } from "react";
import { calls } from "../../calls/state/callState.ts";
import { conferences } from "../../calls/state/conferenceState.ts";
import { withMissedOccurrences } from "../schedule/occurrenceRules.ts";
import { queryMatcher } from "../../conversations/display/layoutTolerantQuery.ts";
import { avatarTone } from "../../core/avatars/avatarLookRules.ts";
import { formatDateTime } from "../../core/dates/shortDateRules.ts";
import { useClock } from "../../core/dates/useClock.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { PeopleGlyph, PhoneGlyph, VideoCameraGlyph } from "../../look/icons/glyphs.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { callHistoryItems, passesFilter, type HistoryFilter, type HistoryItem } from "./callHistoryRules.ts";
import { EmptyCalls } from "./EmptyCalls.tsx";
import { openHistoryItem } from "./openHistoryItem.ts";
import { clockTimeOf } from "./sessionTexts.ts";
import type { CallsLoad } from "./useCallsLoad.ts";

const FILTERS: readonly [HistoryFilter, label: string][] = [
  ["all", "Все"],
  ["conferences", "Конференции"],
  ["calls", "1:1"],
];
const GLYPHS = { audio: PhoneGlyph, video: VideoCameraGlyph, conference: PeopleGlyph };

export function CallHistory({ load }: { load: CallsLoad }) {
  const now = useClock(15_000);
  const [filter, setFilter] = useState<HistoryFilter>("all");
  const callHistory = useSlice(calls, (state) => state.callHistory);
  const { list, conferenceHistory, occurrenceHistory } = useSlice(conferences, (state) => state);
  const query = useSlice(navigation, (place) => place.sidebarQuery);
  const shownId = useSlice(navigation, ({ detailsPanel }) => {
    if (detailsPanel?.type === "conference-session") return detailsPanel.sessionId;
    return detailsPanel?.type === "conference-occurrence" ? detailsPanel.occurrenceId : "";
  });
  const items = useMemo(
    () =>
      callHistoryItems({
        calls: callHistory,
        sessions: conferenceHistory,
        occurrences: withMissedOccurrences(list, occurrenceHistory, now),
      }),
    [callHistory, conferenceHistory, list, occurrenceHistory, now],
  );
  const matches = queryMatcher(query);
  const shown = items.filter((item) => passesFilter(item, filter) && matches(item.title));
  const days = Map.groupBy(shown, ({ at }) => new Date(at).toDateString());

  return (
    <>
      <div className="tabs" role="group" aria-label="Тип звонка">
        {FILTERS.map(([name, label]) => (
          <button
            key={name}
            type="button"
            className="tab"
            aria-pressed={name === filter}
            onClick={() => setFilter(name)}
          >
            {label}
          </button>
        ))}
      </div>
      {shown.length === 0 && (
        <EmptyCalls
          load={items.length > 0 ? "ready" : load}
          query={query}
          icon={PhoneGlyph}
          title="История звонков пуста"
          text="Завершённые звонки и встречи появятся здесь."
        />
      )}
      {[...days].map(([day, records]) => (
        <section key={day}>
          <h3 className="callsNote">{formatDateTime(day, { dateStyle: "long" }) || "Дата неизвестна"}</h3>
          <ul>
            {records.map((item) => (
              <li key={item.id}>
                <HistoryRow item={item} shown={item.id === shownId} />
              </li>
            ))}
          </ul>
        </section>
      ))}
    </>
  );
}

function HistoryRow({ item, shown }: { item: HistoryItem; shown: boolean }) {
  const app = useApp();
  const Glyph = GLYPHS[item.kind];
  const face = item.kind === "conference" ? "group" : "dm";
  return (
    <button
      type="button"
      className="callRecord"
      aria-current={shown || undefined}
      onClick={() => openHistoryItem(app, item)}
    >
      <span className={`avatar avatar-${face}`} data-tone={avatarTone(item.title, face)} aria-hidden="true">
        <span className="avatarFace">
          <Glyph />
        </span>
      </span>
      <strong>{item.title}</strong>
      <time dateTime={item.at}>{clockTimeOf(item.at)}</time>
      <small>{item.subtitle}</small>
      {item.duration && <small aria-label={`Длительность: ${item.duration}`}>{item.duration}</small>}
    </button>
  );
}
