import { countOf } from "../../look/plural.ts";
import type { Message } from "../../records/message.ts";
import { markdownPlainText } from "./plainTextRules.ts";
import { bodyWithoutSpoilers } from "./spoilers.ts";

export type PreviewedMessage = Partial<
  Pick<Message, "content_kind" | "sticker" | "gif" | "parts" | "body" | "attachments">
>;

/** The message's Markdown, or a word for what it holds in place of text. */
export function messagePreviewText(message: PreviewedMessage): string {
  if (message.content_kind === "sticker" || message.sticker) return "Стикер";
  if (message.content_kind === "gif" || message.gif) return "GIF";
  if (message.content_kind === "voice") return "Голосовое сообщение";
  if (message.content_kind === "deleted") return "Сообщение удалено";
  const text = textOfParts(message) || bodyWithoutSpoilers(message);
  return text && markdownPlainText(text) ? text : attachmentsLabel(message);
}

export function messagePlainText(message: PreviewedMessage): string {
  return markdownPlainText(messagePreviewText(message));
}

function textOfParts({ parts }: PreviewedMessage): string {
  return (parts ?? [])
    .map((part) => (part.type === "text" ? part.text : ""))
    .join("")
    .trim();
}

function attachmentsLabel({ attachments }: PreviewedMessage): string {
  if (!attachments?.[0]) return "";
  if (attachments.length > 1) return countOf(attachments.length, ["вложение", "вложения", "вложений"]);
  if (attachments[0].kind === "image") return "Фото";
  return attachments[0].kind === "video" ? "Видео" : "Файл";
}
