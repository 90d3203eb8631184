import { useState, type FormEvent } from "react";
import { recordingStatus } from "../../calls/state/callTexts.ts";
import { conferences } from "../../calls/state/conferenceState.ts";
import { groupRights } from "../../chats/group/groupRights.ts";
import { conversationList } from "../../conversations/list/conversationList.ts";
import { Button } from "../../look/controls/Button.tsx";
import { Checkbox } from "../../look/controls/Choice.tsx";
import { TextField } from "../../look/controls/Field.tsx";
import { CalendarGlyph, ChevronDownGlyph, RecordGlyph, StopGlyph } from "../../look/icons/glyphs.ts";
import type { Conference } from "../../records/conference.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import type { Entry } from "./entryRules.ts";

interface ConferenceManagementProps {
  conference: Conference;
  entry: Entry;
  busy: boolean;
  settingsOpen: boolean;
}

export function ConferenceManagement({ conference, entry, busy, settingsOpen }: ConferenceManagementProps) {
  const app = useApp();
  const mayPlan = useMayPlanInChat(conference);
  const { id } = conference;
  if (!entry.manages && !entry.canRecord && !entry.canEnd && !mayPlan) return null;
  return (
    <details className="card doorManage" open={settingsOpen}>
      <summary>
        Управление конференцией
        <ChevronDownGlyph size="small" />
      </summary>
      {mayPlan && (
        <div className="doorSetting">
          <Button
            size="small"
            icon={CalendarGlyph}
            disabled={busy}
            onClick={() => void app.do.conferences.scheduleConferenceInChat(id)}
          >
            Запланировать встречу в этом чате
          </Button>
        </div>
      )}
      {entry.manages && <EntrySettings conference={conference} busy={busy} />}
      {(entry.manages || entry.canRecord) && (
        <div className="doorSetting">
          {entry.manages && (
            <Checkbox
              label="Автоматически начинать запись"
              disabled={busy}
              checked={conference.auto_start_recording === true}
              onChange={(on) => void app.do.conferenceManagement.setConferenceAutoRecording(id, on)}
            />
          )}
          {entry.canRecord && <RecordingButton conference={conference} busy={busy} />}
        </div>
      )}
      {entry.canEnd && (
        <div className="doorSetting">
          <small>
            {entry.canCancel
              ? "Отменить встречу до её начала. Чат сохранится."
              : "Завершить конференцию для всех участников."}
          </small>
          <Button
            variant="danger"
            size="small"
            disabled={busy}
            onClick={() => void app.do.conferences.endConference(id)}
          >
            {entry.canCancel ? "Отменить конференцию" : "Завершить"}
          </Button>
        </div>
      )}
    </details>
  );
}

function EntrySettings({ conference, busy }: { conference: Conference; busy: boolean }) {
  const { toggleConferenceJoinPolicy } = useApp().do.conferenceManagement;
  const { id, join_policy, password_required } = conference;
  const asks = join_policy === "approval_required";
  return (
    <>
      <div className="doorSetting">
        <span className="listRowText">
          <strong>Подтверждение входа</strong>
          <small>{asks ? "Участники подтверждают запросы на вход." : "Вход по ссылке без подтверждения."}</small>
        </span>
        <Button size="small" disabled={busy} onClick={() => void toggleConferenceJoinPolicy(id)}>
          {asks ? "Открыть вход" : "Включить подтверждение"}
        </Button>
      </div>
      {/* What somebody else has set replaces what was begun here. */}
      <PasswordSetting key={String(password_required)} conference={conference} busy={busy} />
    </>
  );
}

function PasswordSetting({ conference, busy }: { conference: Conference; busy: boolean }) {
  const app = useApp();
  const isSet = conference.password_required === true;
  const [enabled, setEnabled] = useState(isSet);
  const [password, setPassword] = useState("");

  async function save(event: FormEvent) {
    event.preventDefault();
    const change = { enabled, password: enabled ? password : "" };
    if (await app.do.conferenceManagement.saveConferencePassword(conference.id, change)) setPassword("");
  }

  return (
    <form className="doorSetting" onSubmit={(event) => void save(event)}>
      <Checkbox label="Защитить вход паролем" disabled={busy} checked={enabled} onChange={setEnabled} />
      {enabled && (
        <div className="doorPassword">
          <TextField
            label="Пароль конференции"
            type="password"
            autoComplete="new-password"
            placeholder={isSet ? "Новый пароль, если нужно изменить" : "Пароль для входа"}
            disabled={busy}
            value={password}
            onChange={(event) => setPassword(event.target.value)}
          />
          <Button type="submit" disabled={busy || !password.trim()}>
            Сохранить пароль
          </Button>
        </div>
      )}
      {!enabled && isSet && (
        <div className="doorPassword">
          <small>Защита паролем пока включена. Подтвердите отключение.</small>
          <Button type="submit" disabled={busy}>
            Отключить пароль
          </Button>
        </div>
      )}
    </form>
  );
}

function RecordingButton({ conference, busy }: { conference: Conference; busy: boolean }) {
  const app = useApp();
  const state = recordingStatus(conference);
  const isOn = state === "recording";
  const isStopping = state === "stopping";
  return (
    <Button
      size="small"
      icon={isOn || isStopping ? StopGlyph : RecordGlyph}
      disabled={busy || isStopping}
      onClick={() => void app.do.conferenceManagement.toggleConferenceRecording(conference.id)}
    >
      {isStopping ? "Запись останавливается" : isOn ? "Остановить запись" : "Начать запись"}
    </Button>
  );
}

/** A meeting more, in a chat where this user may plan one. */
function useMayPlanInChat({ reusable, planning, chat_conversation_id = "", chat_conversation }: Conference): boolean {
  const capabilities = useSlice(conferences, (state) => state.planningCapabilities);
  const listed = useSlice(conversationList, ({ byId }) => byId.get(chat_conversation_id));
  const chat = listed ?? chat_conversation;
  return (
    Boolean(reusable || planning?.in_chat) &&
    chat?.space_id !== undefined &&
    (chat.type === "group" || chat.type === "channel") &&
    !chat.discussion &&
    chat.calls_enabled !== false &&
    groupRights(chat).manageSettings &&
    capabilities.enabled &&
    capabilities.schedule_version === 1
  );
}
