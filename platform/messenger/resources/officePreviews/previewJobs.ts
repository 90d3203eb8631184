/*
 * Takes waiting attachments from posted and edited messages, and at the start from the stored
 * ones, and converts each in the background. Each change of state is stored on the attachment and
 * told to the members who can see the message. The copy itself is not stored here; it stays with
 * the converter.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { audience, tell } from "../../chats/announcements.ts";
import { isVisibleTo } from "../../chats/history.ts";
import type { Messenger } from "../../messenger.ts";
import type { Conversation, OfficeKind, StoredAttachment, StoredMessage, StoredPreview } from "../../organisation.ts";
import type { Converter } from "./converter.ts";
import { isWaiting, previewRecord } from "./previewRecord.ts";

const QUEUE_MS = 500;

/** A document waits, is converted, and ends ready or with a reason. Work cut off by a restart begins again. */
export function previewJobs(messenger: Messenger, convert: Converter): void {
  const { organisation, settings, closing } = messenger;
  // An edit can announce a message again while its file is still in work; this keeps a second run
  // from starting.
  const started = new WeakSet<StoredAttachment>();

  async function prepare(conversation: Conversation, message: StoredMessage, file: StoredAttachment, kind: OfficeKind) {
    function report(preview: StoredPreview): void {
      // On closing, the converter answers with a failure. Storing it would make it final, so the
      // old state stays for the next start.
      if (closing.aborted || message.deleted) return;
      // Must come before the payload, which previewRecord builds from the stored state.
      file.preview = preview;
      messenger.changed();
      const payload = { message_id: message.id, attachment_id: file.id, preview: previewRecord(file) };
      for (const seat of audience(messenger, conversation)) {
        if (isVisibleTo(seat.member, message)) tell(messenger, seat, "attachment.preview.updated", payload);
      }
    }

    // The timer does not keep the process alive.
    await sleep(QUEUE_MS * settings.answerPace, undefined, { ref: false });
    report({ kind, status: "processing" });
    const outcome = await convert(file, kind);
    report("copy" in outcome ? { kind, status: "ready" } : { kind, ...outcome });
  }

  function prepareWaiting(conversation: Conversation, message: StoredMessage): void {
    for (const file of message.attachments) {
      if (!isWaiting(file.preview) || started.has(file)) continue;
      started.add(file);
      void prepare(conversation, message, file, file.preview.kind);
    }
  }

  messenger.happenings.on("posted", prepareWaiting).on("edited", prepareWaiting);
  // The map has an entry per attachment, so a message with several would otherwise come up
  // repeatedly.
  for (const message of new Set(organisation.messagesByAttachment.values())) {
    const conversation = organisation.conversations.get(message.conversationId);
    if (conversation) prepareWaiting(conversation, message);
  }
}
