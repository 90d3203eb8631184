import { useCallback } from "react";
import { serverNow } from "../../../../../shared/serverClock.ts";
import { canRetryTranscript, recapPreparationText } from "../../../../content/voice/transcriptTexts.ts";
import { minutesAndSeconds } from "../../../../core/dates/durationTexts.ts";
import { Button, TextButton } from "../../../../look/controls/Button.tsx";
import { IconButton } from "../../../../look/controls/IconButton.tsx";
import { ExternalLinkGlyph, LayoutGlyph, PeopleGlyph } from "../../../../look/icons/glyphs.ts";
import { everySecond } from "../../everySecond.ts";
import type { ConferencePanelProps } from "../ConferencePanelProps.ts";
import "./meetingStatus.css";

interface MeetingProps {
  conference: ConferencePanelProps;
}

/** Whether the meeting is recorded, and what becomes of it. */
export function MeetingStatus({ conference: { recording, onRetryTranscription } }: MeetingProps) {
  if (!recording) return null;
  const { status, started_at, transcript_message_id } = recording;
  const note = transcript_message_id ? "" : recapPreparationText(recording);
  const mayRetry = onRetryTranscription && !transcript_message_id && canRetryTranscript(recording);
  return (
    <span className="meetingStatus">
      {status === "recording" && (
        <span className="recordingMark" role="status">
          Запись <RecordingTime startedAt={started_at} />
        </span>
      )}
      {(status === "stopping" || status === "processing") && <span role="status">Запись обрабатывается</span>}
      {status === "failed" && <span role="status">Ошибка записи</span>}
      {note && <span>{note}</span>}
      {mayRetry && <TextButton onClick={() => onRetryTranscription()}>Повторить транскрипцию</TextButton>}
    </span>
  );
}

/** Those at the door see nothing of the meeting, so somebody inside has to. */
export function WaitingNotice({ conference: { pendingCount, onShowRequests } }: MeetingProps) {
  if (pendingCount === 0) return null;
  return (
    <p className="waitingNotice" role="status">
      <PeopleGlyph size={16} />
      Ожидают входа: {pendingCount}
      <TextButton aria-label="Открыть список ожидающих" onClick={() => onShowRequests()}>
        Посмотреть
      </TextButton>
    </p>
  );
}

interface WorkspaceToggleProps extends MeetingProps {
  compact: boolean;
  /** Then there is no list to make room for. */
  fillsScreen: boolean;
}

/** The ways to see more than the meeting. */
export function WorkspaceToggle({ conference, compact, fillsScreen }: WorkspaceToggleProps) {
  const { isExpanded, onToggleExpanded, appLink } = conference;
  return (
    <>
      {!compact && appLink && (
        <IconButton icon={ExternalLinkGlyph} label="Открыть в приложении" onClick={() => location.assign(appLink)} />
      )}
      {onToggleExpanded && !fillsScreen && (
        <Button
          size="small"
          variant="quiet"
          icon={LayoutGlyph}
          aria-label={isExpanded ? "Показать список чатов" : "Расширить звонок на область списка чатов"}
          title={isExpanded ? "Показать список чатов рядом со звонком" : "Расширить звонок на область списка чатов"}
          onClick={() => onToggleExpanded()}
        >
          {isExpanded ? "Чаты рядом" : "Расширить"}
        </Button>
      )}
    </>
  );
}

/** "1:15" */
function RecordingTime({ startedAt }: { startedAt?: string }) {
  const keepWritten = useCallback(
    (element: HTMLElement) =>
      everySecond(() => {
        const seconds = Math.max(Math.floor((serverNow() - Date.parse(startedAt ?? "")) / 1000) || 0, 0);
        element.textContent = minutesAndSeconds(seconds);
      }),
    [startedAt],
  );
  return <span ref={keepWritten} aria-hidden />;
}
