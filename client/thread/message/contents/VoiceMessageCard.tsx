import { canRetryTranscript, transcriptReasonText } from "../../../content/voice/transcriptTexts.ts";
import { VoicePlayer } from "../../../content/voice/VoicePlayer.tsx";
import { retryVoiceTranscription } from "../../../conversations/messages/retryVoiceTranscription.ts";
import { avatarTone } from "../../../core/avatars/avatarLookRules.ts";
import { TextButton } from "../../../look/controls/Button.tsx";
import { isOwnMessage, type Message } from "../../../records/message.ts";
import { useApp } from "../../../runtime/context.ts";
import { boundedHistoryViews } from "../../boundedHistory/boundedHistoryViews.ts";
import type { ContentProps } from "../messageContent.ts";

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
  if (status === "queued") return <p className="voiceTranscriptStatus">Транскрипция в очереди…</p>;
  if (status === "processing") return <p className="voiceTranscriptStatus">Транскрипция обрабатывается…</p>;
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
