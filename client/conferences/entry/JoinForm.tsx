import { type FormEvent, useState } from "react";
import { conversationList } from "../../conversations/list/conversationList.ts";
import { Button } from "../../look/controls/Button.tsx";
import { Field } from "../../look/controls/Field.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import {
  CalendarGlyph,
  ChatGlyph,
  CheckGlyph,
  ClockGlyph,
  EyeGlyph,
  EyeOffGlyph,
  MicrophoneOffGlyph,
  PeopleGlyph,
  VideoOffGlyph,
} from "../../look/icons/glyphs.ts";
import { Spinner } from "../../look/status/Spinner.tsx";
import type { Conference } from "../../records/conference.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { type Entry, entryNotice, joinNote } from "./entryRules.ts";

interface JoinFormProps {
  conference: Conference;
  entry: Entry;
  busy: boolean;
  waitError?: string;
  password: string;
  onPasswordChange: (password: string) => void;
  onJoin: () => void;
}

const MARKS = {
  scheduled: CalendarGlyph,
  awaitingStart: ClockGlyph,
  over: CheckGlyph,
  pending: PeopleGlyph,
};

export function JoinForm({ conference, entry, busy, waitError, password, onPasswordChange, onJoin }: JoinFormProps) {
  const { stage } = entry;
  const canEnter = stage === "ready" || stage === "pending";

  function submit(event: FormEvent) {
    event.preventDefault();
    if (stage === "ready" && !entry.isJoinBlocked) onJoin();
  }

  return (
    <form className="doorForm" aria-label="Вход в конференцию" aria-busy={busy} onSubmit={submit}>
      {stage === "ready" ? (
        <>
          <div>
            <h3>Присоединиться к встрече</h3>
            <p>{joinNote(conference, entry)}</p>
          </div>
          {entry.needsPassword && <PasswordField value={password} disabled={busy} onChange={onPasswordChange} />}
        </>
      ) : (
        <Notice conference={conference} entry={entry} stage={stage} />
      )}
      <JoinActions conference={conference} entry={entry} busy={busy} />
      {(entry.awaitsStart || entry.isPending) && waitError && (
        <p className="doorNote" role="status">
          {waitError}
        </p>
      )}
      {canEnter && (
        <p className="doorNote">
          <MicrophoneOffGlyph size="small" />
          <VideoOffGlyph size="small" />
          Микрофон и камера выключены при входе
        </p>
      )}
      {canEnter && !entry.hasChat && (
        <p className="doorNote">После допуска вам будут доступны чат конференции и его история.</p>
      )}
    </form>
  );
}

function Notice({ conference, entry, stage }: { conference: Conference; entry: Entry; stage: keyof typeof MARKS }) {
  const Mark = MARKS[stage];
  const { title, text } = entryNotice(conference, entry);
  return (
    <div className="doorNotice" role="status">
      <span className="doorMark">{entry.isConnecting ? <Spinner /> : <Mark />}</span>
      <h3>{title}</h3>
      <p>{text}</p>
    </div>
  );
}

function JoinActions({ conference, entry, busy }: { conference: Conference; entry: Entry; busy: boolean }) {
  const app = useApp();
  const { id, chat_conversation_id: chatId = "", chat_unread_count } = conference;
  const unread = useSlice(conversationList, ({ byId }) => byId.get(chatId)?.unread_count) ?? chat_unread_count ?? 0;
  const { pauseConferenceWait, resumeConferenceWait, returnFromConference } = app.do.conferences;
  return (
    <div className="doorActions">
      {entry.stage === "awaitingStart" &&
        (entry.isWaitOn ? (
          <Button variant="quiet" size="large" wide onClick={() => void pauseConferenceWait()}>
            Отменить ожидание
          </Button>
        ) : (
          <Button variant="primary" size="large" wide onClick={() => void resumeConferenceWait()}>
            {entry.hasWaitFailed ? "Попробовать снова" : "Ждать начала"}
          </Button>
        ))}
      {entry.stage !== "scheduled" && entry.stage !== "awaitingStart" && !entry.isOver && (
        <Button type="submit" variant="primary" size="large" wide busy={busy} disabled={entry.isJoinBlocked}>
          {entry.isPending
            ? "Ожидаем подтверждения"
            : entry.isEnding
              ? "Встреча завершается"
              : busy
                ? "Подождите…"
                : "Присоединиться"}
        </Button>
      )}
      {entry.hasChat && (
        <Button size="large" wide icon={ChatGlyph} disabled={busy} onClick={() => void returnFromConference(id)}>
          {unread > 0 ? `Открыть чат · ${unread}` : "Открыть чат"}
        </Button>
      )}
    </div>
  );
}

function PasswordField({
  value,
  disabled,
  onChange,
}: {
  value: string;
  disabled: boolean;
  onChange: (password: string) => void;
}) {
  const [isShown, setShown] = useState(false);
  return (
    <Field label="Пароль конференции" hint="Пароль можно узнать у организатора.">
      {(control) => (
        <span className="inputWithAction">
          <input
            {...control}
            data-autofocus
            type={isShown ? "text" : "password"}
            autoComplete="off"
            placeholder="Введите пароль"
            // Disabled, it would lose the caret, and whoever mistyped could not go on.
            readOnly={disabled}
            value={value}
            onChange={(event) => onChange(event.target.value)}
          />
          <IconButton
            icon={isShown ? EyeOffGlyph : EyeGlyph}
            label={isShown ? "Скрыть пароль" : "Показать пароль"}
            onClick={() => setShown(!isShown)}
          />
        </span>
      )}
    </Field>
  );
}
