import { setTimeout as sleep } from "node:timers/promises";
import { announceMessage } from "../../chats/announcements.ts";
import { visibleMessage } from "../../chats/history.ts";
import { callerSeat } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";
import type { Conversation, StoredMessage, StoredTranscript } from "../../organisation.ts";
import { scriptedTranscript } from "./scriptedTranscript.ts";

const STEP_MS = 1200;

/** A voice note waits, is worked on, and ends with a text or a reason. Work cut off by a restart begins again. */
export function transcription(messenger: Messenger): void {
  const { organisation, settings, closing, files } = messenger;

  async function transcribe(conversation: Conversation, message: StoredMessage, isRetry: boolean): Promise<void> {
    const [audio] = message.attachments;
    if (!audio) return;
    const bytes = await files.read(audio).catch(() => undefined);
    const outcome = scriptedTranscript(bytes, message.voiceDurationMs ?? 0, isRetry);
    for (const step of [{ status: "processing" } as const, outcome]) {
      await sleep(STEP_MS * settings.answerPace, undefined, { ref: false });
      if (closing.aborted || message.deleted) return;
      report(conversation, message, step);
    }
  }

  function report(conversation: Conversation, message: StoredMessage, transcript: StoredTranscript): void {
    message.transcript = transcript;
    messenger.changed();
    announceMessage(messenger, conversation, "message.updated", message);
  }

  function startIfWaiting(conversation: Conversation, message: StoredMessage): void {
    const status = message.transcript?.status;
    if (status === "queued" || status === "processing") void transcribe(conversation, message, false);
  }

  messenger.route("POST /v1/conversations/:id/messages/:message/transcription/retry", (request) => {
    const seat = callerSeat(organisation, request);
    const message = visibleMessage(organisation, seat, request.param("message"));
    if (!message.transcript?.canRetry) {
      throw new Refusal(409, "transcription_retry_unavailable", "Эту расшифровку нельзя повторить.");
    }
    report(seat.conversation, message, { status: "queued" });
    void transcribe(seat.conversation, message, true);
  });

  messenger.happenings.on("posted", startIfWaiting);
  for (const message of new Set(organisation.messagesByAttachment.values())) {
    const conversation = organisation.conversations.get(message.conversationId);
    if (conversation) startIfWaiting(conversation, message);
  }
}
