import { canRetryTranscript, transcriptReasonText } from "../../../content/voice/transcriptTexts.ts";
import { VoicePlayer } from "../../../content/voice/VoicePlayer.tsx";
import { retryVoiceTranscription } from "../../../conversations/messages/retryVoiceTranscription.ts";
import { avatarTone } from "../../../core/avatars/avatarLookRules.ts";
import { TextButton } from "../../../look/controls/Button.tsx";
import { isOwnMessage, type Message } from "../../../records/message.ts";
import { useApp } from "../../../runtime/context.ts";
import { boundedHistoryViews } from "../../boundedHistory/boundedHistoryViews.ts";
import type { ContentProps } from "../messageContent.ts";
import { UploadProgress } from "./FileCards.tsx";

export function VoiceMessageCard({ message, setting, senderLabel }: ContentProps) {
  if (!message.voice) return null;
  const tone = isOwnMessage(message, setting.currentUserId) ? undefined : avatarTone(senderLabel, "dm");
  return (
    <div className="voiceMessageCard" data-tone={tone}>
      {boundedHistoryViews ? (
        <boundedHistoryViews.VoiceMessageButton id={message.id} voice={message.voice} />
      ) : (
        <VoicePlayer url={message.voice.url} token={setting.assetToken} durationMs={message.voice.duration_ms} />
      )}
      <Transcript message={message} />
    </div>
  );
}

export function SkippedTranscript({ message }: ContentProps) {
  return <p className="voiceTranscriptStatus">{transcriptReasonText(message)}</p>;
}

function Transcript({ message }: { message: Message }) {
  const app = useApp();
  const { transcript_text: text, transcript_status: status } = message;
  if (text) {
    return (
      <p className="voiceTranscriptPanel" data-selection-text>
        {text}
      </p>
    );
  }
  // In the place of the text, which then moves nothing if it is short.
  if (message.upload_progress) {
    return (
      <p className="voiceTranscriptPanel">
        <UploadProgress message={message} />
      </p>
    );
  }
  if (status === "queued" || status === "processing") {
    return (
      <p className="voiceTranscriptStatus voiceTranscriptPanel">
        {status === "queued" ? "Транскрипция в очереди…" : "Транскрипция обрабатывается…"}
      </p>
    );
  }
  if (status !== "skipped" && status !== "failed") return null;
  return (
    <p className="voiceTranscriptStatus" data-status={status}>
      <span>{transcriptReasonText(message)}</span>
      {canRetryTranscript(message) && (
        <TextButton onClick={() => retryVoiceTranscription(app, message)}>Повторить транскрипцию</TextButton>
      )}
    </p>
  );
}
