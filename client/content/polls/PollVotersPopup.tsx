import { useEffect, useState } from "react";
import { apiListPollVoters } from "../../core/endpoints/polls.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { Button } from "../../look/controls/Button.tsx";
import { FieldError } from "../../look/controls/Field.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { CloseGlyph } from "../../look/icons/glyphs.ts";
import { Popover } from "../../look/overlays/Popover.tsx";
import type { Message } from "../../records/message.ts";
import type { PollOption, PollVoter } from "../../records/poll.ts";
import { useApp } from "../../runtime/context.ts";
import { Face } from "../../session/contacts/Face.tsx";
import { currentLogin } from "../../session/login.ts";
import "./PollVotersPopup.css";

interface PollVotersPopupProps {
  message: Message;
  option: PollOption;
  anchor: Element;
  onClose(): void;
}

const TITLE = "Голоса участников";

export function PollVotersPopup({ message, option, anchor, onClose }: PollVotersPopupProps) {
  const { voters, cursor, loading, error, loadMore } = usePollVoters(message, option.id);
  return (
    <Popover className="pollVoters" anchor={anchor} side="right" gap={8} label={TITLE} onClose={onClose}>
      <header>
        <div>
          <h3>{TITLE}</h3>
          <p>{option.text}</p>
        </div>
        <IconButton icon={CloseGlyph} size="small" label="Закрыть список" data-autofocus onClick={onClose} />
      </header>
      {voters.length > 0 && (
        <ul className="scrolls" aria-label={option.text} tabIndex={0}>
          {voters.map(({ user_id, display_name }) => {
            const name = display_name?.trim() || "Участник";
            return (
              <li key={user_id}>
                <Face userId={user_id} name={name} />
                <span>{name}</span>
              </li>
            );
          })}
        </ul>
      )}
      {loading && <p role="status">Загрузка участников…</p>}
      {error && <FieldError>{error}</FieldError>}
      {!loading && !error && voters.length === 0 && <p>Пока нет голосов</p>}
      {(cursor || error) && (
        <Button size="small" disabled={loading} onClick={loadMore}>
          {error ? "Повторить" : "Ещё"}
        </Button>
      )}
    </Popover>
  );
}

function usePollVoters({ id, conversation_id }: Message, optionId: string) {
  const app = useApp();
  const [list, setList] = useState({ voters: [] as readonly PollVoter[], cursor: "", loading: true, error: "" });
  const { loading, cursor } = list;

  useEffect(() => {
    const login = currentLogin(app);
    if (!loading || !login) return;
    let isWanted = true;
    apiListPollVoters(login.accessToken, conversation_id, id, optionId, cursor).then(
      ({ voters = [], next_cursor = "" }) => {
        if (!isWanted) return;
        setList((held) => ({ voters: [...held.voters, ...voters], cursor: next_cursor, loading: false, error: "" }));
      },
      (failure: unknown) => {
        const error = describeFailure(failure, "Не удалось загрузить голоса");
        if (isWanted) setList((held) => ({ ...held, loading: false, error }));
      },
    );
    return () => void (isWanted = false);
  }, [app, conversation_id, id, optionId, loading, cursor]);

  return { ...list, loadMore: () => setList({ ...list, loading: true, error: "" }) };
}
