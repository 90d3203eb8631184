import { conferenceJoinUrl } from "../../core/links/appLinks.ts";
import { canRetryTranscript, recapPreparationText, transcriptReasonText } from "../../content/voice/transcriptTexts.ts";
import { Button } from "../../look/controls/Button.tsx";
import { CopyGlyph, LinkGlyph, RecordGlyph, ScreenGlyph } from "../../look/icons/glyphs.ts";
import { Spinner } from "../../look/status/Spinner.tsx";
import type { Conference, ConferenceRecording } from "../../records/conference.ts";
import { useApp } from "../../runtime/context.ts";
import type { Entry } from "./entryRules.ts";

interface ConferenceExtrasProps {
  conference: Conference;
  entry: Entry;
  busy: boolean;
  onJoinPresentation: () => void;
}

/** What goes with a meeting: its link, what becomes of its recording, and the way in for a laptop at the wall. */
export function ConferenceExtras({ conference, entry, busy, onJoinPresentation }: ConferenceExtrasProps) {
  const app = useApp();
  const { join_link_token: linkToken = "", recording } = conference;
  const link = conferenceJoinUrl(linkToken);
  const offersPresentation = conference.status === "ongoing" && !conference.management_only;
  const hasSummary = recording !== undefined && hasRecordingNews(recording);
  if (!link && !offersPresentation && !hasSummary) return null;
  return (
    <div className="doorExtras">
      {link && (
        <div className="doorExtra">
          <LinkGlyph />
          <a className="doorLink" href={link} title={link} target="_blank" rel="noreferrer">
            Ссылка приглашения
          </a>
          <Button
            size="small"
            icon={CopyGlyph}
            onClick={() => void app.do.conferenceManagement.copyConferenceLink(linkToken)}
          >
            Скопировать ссылку
          </Button>
        </div>
      )}
      {hasSummary && <RecordingSummary conferenceId={conference.id} recording={recording} busy={busy} />}
      {offersPresentation && (
        <div className="doorExtra">
          <ScreenGlyph />
          <small>Для ноутбука в переговорной: микрофон, камера и воспроизведение звука выключены при входе.</small>
          <Button size="small" disabled={entry.isJoinBlocked} onClick={onJoinPresentation}>
            Войти только для презентации
          </Button>
        </div>
      )}
    </div>
  );
}

function RecordingSummary({
  conferenceId,
  recording,
  busy,
}: {
  conferenceId: string;
  recording: ConferenceRecording;
  busy: boolean;
}) {
  const app = useApp();
  const isUnderWay = recording.summary_status === "queued" || recording.summary_status === "processing";
  return (
    <div className="doorExtra" role="status">
      {isUnderWay ? <Spinner /> : <RecordGlyph />}
      <span>{[recapPreparationText(recording), lostTranscriptText(recording)].filter(Boolean).join(" ")}</span>
      {mayRetry(recording) && (
        <Button
          size="small"
          disabled={busy}
          onClick={() => void app.do.conferenceManagement.retryConferenceTranscription(conferenceId)}
        >
          Повторить транскрипцию
        </Button>
      )}
    </div>
  );
}

function hasRecordingNews(recording: ConferenceRecording): boolean {
  return Boolean(recapPreparationText(recording) || lostTranscriptText(recording)) || mayRetry(recording);
}

function lostTranscriptText(recording: ConferenceRecording): string {
  const isLost = recording.transcript_status === "failed" || recording.transcript_status === "skipped";
  return isLost ? transcriptReasonText(recording) : "";
}

function mayRetry(recording: ConferenceRecording): boolean {
  return canRetryTranscript(recording) && !recording.transcript_message_id;
}
