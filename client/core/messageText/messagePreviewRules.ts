import { countOf } from "../../look/plural.ts";
import type { AttachmentKind, Message, MessageContentKind } from "../../records/message.ts";
import { markdownPlainText } from "./plainTextRules.ts";
import { bodyWithoutSpoilers } from "./spoilers.ts";

export type PreviewedMessage = Partial<
  Pick<Message, "content_kind" | "sticker" | "gif" | "parts" | "body" | "attachments">
>;

/** What a message or a file is called that has no text or title of its own. */
export const CONTENT_NAMES: Readonly<Record<MessageContentKind | AttachmentKind, string>> = {
  message: "Сообщение",
  sticker: "Стикер",
  gif: "GIF",
  voice: "Голосовое сообщение",
  poll: "Опрос",
  deleted: "Сообщение удалено",
  image: "Фото",
  video: "Видео",
  file: "Файл",
};

/** The message's Markdown, or a word for what it holds in place of text. */
export function messagePreviewText(message: PreviewedMessage): string {
  if (message.content_kind === "sticker" || message.sticker) return CONTENT_NAMES.sticker;
  if (message.content_kind === "gif" || message.gif) return CONTENT_NAMES.gif;
  if (message.content_kind === "voice") return CONTENT_NAMES.voice;
  if (message.content_kind === "deleted") return CONTENT_NAMES.deleted;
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
  return CONTENT_NAMES[attachments[0].kind];
}
