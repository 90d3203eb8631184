import type { ComponentProps } from "react";
import { ChatGlyph, ChevronUpGlyph, LinkGlyph, PeopleGlyph, PersonAddGlyph } from "../../../../look/icons/glyphs.ts";
import { ExternalLinkGlyph, RecordGlyph, RoomGlyph, ShieldGlyph, StopGlyph } from "../../../../look/icons/glyphs.ts";
import { countOf, type PluralForms } from "../../../../look/plural.ts";
import type { ConferencePanelProps } from "../ConferencePanelProps.ts";
import { attendancePhrase, PEOPLE, ROOMS } from "../../../state/conferences/attendanceRules.ts";
import { ConferenceControlButton } from "./controlButtons.tsx";
import { type MenuEntry, menuEntries } from "./menuEntries.tsx";

export const UNREAD: PluralForms = ["непрочитанное", "непрочитанных", "непрочитанных"];

interface MeetingProps {
  conference: ConferencePanelProps;
}

interface MeetingControlsProps extends MeetingProps {
  compact: boolean;
  /** What makes the button of the invitations open its menu. */
  invites: Partial<ComponentProps<typeof ConferenceControlButton>>;
}

/** Who is there, and what they write. */
export function MeetingControls({ conference, compact, invites }: MeetingControlsProps) {
  const { attendance, roomCount, pendingCount, unreadCount, isChatOpen, onOpenParticipants, onOpenChat } = conference;
  const present = [
    attendance.count === undefined
      ? attendancePhrase(attendance)
      : `Участники: ${attendancePhrase(attendance, PEOPLE)}`,
    roomCount > 0 && countOf(roomCount, ROOMS),
    pendingCount > 0 && `ожидают входа: ${pendingCount}`,
  ];
  return (
    <>
      <ConferenceControlButton
        icon={PeopleGlyph}
        label="Участники"
        title={present.filter(Boolean).join(", ")}
        onClick={onOpenParticipants}
      >
        <span className="badge badge-small">
          {attendance.count ?? "—"}
          {roomCount > 0 && ` + ${roomCount} ▣`}
        </span>
        {pendingCount > 0 && <i className="callControlDot" />}
      </ConferenceControlButton>
      {!compact && (conference.onInviteRoom || conference.onInviteParticipants || conference.onCopyLink) && (
        <ConferenceControlButton
          className="callControl-more"
          icon={ChevronUpGlyph}
          title="Пригласить участников"
          {...invites}
        />
      )}
      {!compact && (
        <ConferenceControlButton
          icon={ChatGlyph}
          label="Чат"
          title={unreadCount > 0 ? `Чат: ${countOf(unreadCount, UNREAD)}` : "Чат"}
          active={isChatOpen}
          aria-expanded={isChatOpen}
          onClick={onOpenChat}
        >
          {unreadCount > 0 && <span className="badge badge-small">{unreadCount > 99 ? "99+" : unreadCount}</span>}
        </ConferenceControlButton>
      )}
    </>
  );
}

export function RecordingControl({ conference }: MeetingProps) {
  const { recordingBusy, onToggleRecording } = conference;
  const { isOn, isProcessing, label } = recordingOf(conference);
  if (!onToggleRecording) return null;
  return (
    <ConferenceControlButton
      className="callControl-recording"
      icon={isOn ? StopGlyph : RecordGlyph}
      label="Запись"
      title={label}
      data-on={isOn}
      disabled={isProcessing || recordingBusy}
      onClick={onToggleRecording}
    />
  );
}

export function PeopleMenu({ conference, onDone }: MeetingProps & { onDone: () => void }) {
  const entry = menuEntries(onDone);
  return (
    <>
      {entry(RoomGlyph, "Пригласить комнату", conference.onInviteRoom)}
      {entry(PersonAddGlyph, "Добавить участника", conference.onInviteParticipants)}
      {entry(LinkGlyph, "Скопировать ссылку", conference.onCopyLink)}
    </>
  );
}

interface MeetingEntriesProps extends MeetingProps {
  compact: boolean;
  entry: MenuEntry;
}

/** Of the menu behind "Ещё", which in a narrow panel holds what the bar has no room for. */
export function MeetingEntries({ conference, compact, entry }: MeetingEntriesProps) {
  const { unreadCount, recordingBusy, appLink, onOpenChat } = conference;
  const { onInviteRoom, onInviteParticipants, onCopyLink } = conference;
  const { onOpenModeration, onToggleRecording } = conference;
  const { isOn, isProcessing, label } = recordingOf(conference);
  const isUnavailable = isProcessing || recordingBusy;
  return (
    <>
      {compact && entry(ChatGlyph, unreadCount > 0 ? `Чат ${unreadCount}` : "Чат", onOpenChat)}
      {compact && entry(isOn ? StopGlyph : RecordGlyph, label, onToggleRecording, isUnavailable)}
      {compact && entry(RoomGlyph, "Пригласить комнату", onInviteRoom)}
      {compact && entry(PersonAddGlyph, "Добавить участника", onInviteParticipants)}
      {compact && entry(LinkGlyph, "Скопировать ссылку", onCopyLink)}
      {entry(ShieldGlyph, "Модерация", onOpenModeration)}
      {compact && appLink && entry(ExternalLinkGlyph, "Открыть в приложении", () => location.assign(appLink))}
    </>
  );
}

function recordingOf({ recording }: ConferencePanelProps) {
  const isOn = recording?.status === "recording";
  const isProcessing = recording?.status === "stopping" || recording?.status === "processing";
  const label = isOn ? "Остановить запись" : isProcessing ? "Запись обрабатывается" : "Начать запись";
  return { isOn, isProcessing, label };
}
