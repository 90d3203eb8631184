import { conferences } from "../../../calls/state/conferenceState.ts";
import {
  canRetryTranscript,
  recapPreparationText,
  transcriptReasonText,
} from "../../../content/voice/transcriptTexts.ts";
import { TextButton } from "../../../look/controls/Button.tsx";
import type { ConferenceRecording } from "../../../records/conference.ts";
import { useApp, useSlice } from "../../../runtime/context.ts";
import type { ContentProps } from "../messageContent.ts";

/** Under the recording of a meeting, until its transcript has a message of its own. */
export function ConferenceTranscriptNotice({ message }: ContentProps) {
  const app = useApp();
  const conference = useSlice(conferences, ({ list }) =>
    list.find(({ recording }) => recording?.chat_message_id === message.id),
  );
  const recording = conference?.recording;
  const text = recording && noticeText(recording);
  if (!text) return null;
  const failed = recording.transcript_status === "failed" || recording.summary_status === "failed";
  return (
    <p className="voiceTranscriptStatus" role="status" data-status={failed ? "failed" : undefined}>
      <span>{text}</span>
      {canRetryTranscript(recording) && (
        <TextButton onClick={() => void app.do.conferenceManagement.retryConferenceTranscription(conference.id)}>
          Повторить транскрипцию
        </TextButton>
      )}
    </p>
  );
}

function noticeText(recording: ConferenceRecording): string {
  const { transcript_status: status } = recording;
  if (status === "queued") return "Транскрибация записи в очереди…";
  if (status === "processing") return "Транскрибация записи обрабатывается…";
  const preparation = recapPreparationText(recording);
  if (preparation) return preparation;
  return status === "skipped" || status === "failed" ? transcriptReasonText(recording) : "";
}
