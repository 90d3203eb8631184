import { setTimeout as sleep } from "node:timers/promises";
import { audience, tell } from "../../chats/announcements.ts";
import { isVisibleTo } from "../../chats/history.ts";
import type { Messenger } from "../../messenger.ts";
import type { Conversation, StoredAttachment, StoredMessage } from "../../organisation.ts";
import { attachmentRecord } from "./storedAttachment.ts";

const PREPARING_MS = 1500;
const PLAYABLE_TYPES = ["video/mp4", "video/webm"];

/** Nothing is transcoded here: a video that browsers play becomes its own rendition, and any other gets none. */
export function prepareVideos(messenger: Messenger): void {
  const { organisation, settings, closing } = messenger;

  async function prepare(conversation: Conversation, message: StoredMessage, video: StoredAttachment): Promise<void> {
    await sleep(PREPARING_MS * settings.answerPace, undefined, { ref: false });
    if (closing.aborted || video.playback !== "processing") return;
    video.playback = PLAYABLE_TYPES.includes(video.type) ? "ready" : "failed";
    messenger.changed();
    const { playback_status: status, playback_url, playback_mime_type } = attachmentRecord(video);
    const payload = { message_id: message.id, attachment_id: video.id, status, playback_url, playback_mime_type };
    for (const seat of audience(messenger, conversation)) {
      if (isVisibleTo(seat.member, message)) tell(messenger, seat, "attachment.playback.updated", payload);
    }
  }

  function prepareWaiting(conversation: Conversation, message: StoredMessage): void {
    for (const video of message.attachments) {
      if (video.playback === "processing") void prepare(conversation, message, video);
    }
  }

  messenger.happenings.on("posted", prepareWaiting).on("edited", prepareWaiting);
  for (const message of new Set(organisation.messagesByAttachment.values())) {
    const conversation = organisation.conversations.get(message.conversationId);
    if (conversation) prepareWaiting(conversation, message);
  }
}
