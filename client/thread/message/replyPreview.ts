import { buildReplyPreview } from "../../conversations/messages/optimisticMessages.ts";
import { markdownPlainText } from "../../core/messageText/plainText.ts";
import type { Message, MessagePreview } from "../../records/message.ts";

export function resolveReplyPreview(message: Message, window: readonly Message[]): MessagePreview | undefined {
  if (message.reply_preview || !message.reply_to_message_id) return message.reply_preview;
  const target = window.findLast((other) => other.id === message.reply_to_message_id);
  return target && buildReplyPreview(target);
}

export function replyPreviewText(preview: MessagePreview): string {
  if (preview.unavailable) return "Сообщение недоступно";
  const { sticker_title, gif_title, voice_label, body } = preview;
  return sticker_title || gif_title || voice_label || markdownPlainText(body ?? "") || "Сообщение";
}
