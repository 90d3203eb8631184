import { buildReplyPreview } from "../../conversations/messages/optimisticMessages.ts";
import { CONTENT_NAMES } from "../../core/messageText/messagePreviewRules.ts";
import { markdownPlainText } from "../../core/messageText/plainTextRules.ts";
import type { Message, MessagePreview } from "../../records/message.ts";

export interface ReplyPreview extends MessagePreview {
  /** The quoted message, when it is loaded and has a GIF or files to show a picture of. */
  readonly withFiles?: Message;
}

export function resolveReplyPreview(message: Message, window: readonly Message[]): ReplyPreview | undefined {
  const targetId = message.reply_to_message_id;
  const target = targetId ? window.findLast((other) => other.id === targetId) : undefined;
  const preview = message.reply_preview ?? (target && buildReplyPreview(target));
  const hasFiles = target && !target.voice && (target.gif || target.attachments?.length);
  return preview && hasFiles && !preview.unavailable ? { ...preview, withFiles: target } : preview;
}

export function replyPreviewText(preview: MessagePreview): string {
  if (preview.unavailable) return "Сообщение недоступно";
  const { sticker_title, gif_title, voice_label, body } = preview;
  return sticker_title || gif_title || voice_label || markdownPlainText(body ?? "") || CONTENT_NAMES.message;
}
