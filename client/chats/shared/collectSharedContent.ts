import { decodeFileName } from "../../content/contentTexts.ts";
import { CONTENT_NAMES } from "../../core/messageText/messagePreviewRules.ts";
import type { Attachment, AttachmentKind, Message, MessageGif, Sticker } from "../../records/message.ts";
import { isVisibleMessage } from "../../records/message.ts";
import { extractMessageLinks, linkHostLabel } from "./messageLinks.ts";

export type SharedTab = "media" | "files" | "links";

interface Described {
  /** Unique within the conversation. */
  readonly id: string;
  readonly title: string;
  readonly subtitle: string;
  readonly message: Message;
}

/** A GIF or a sticker is given the form of an attachment, which is what tiles and the viewer show. */
export interface SharedAttachment extends Described {
  readonly kind: AttachmentKind | "gif" | "sticker";
  readonly attachment: Attachment;
}

export interface SharedLink extends Described {
  readonly kind: "link";
  readonly url: string;
}

export type SharedContentItem = SharedAttachment | SharedLink;

/** Each newest first. */
export interface SharedItems {
  readonly media: readonly SharedAttachment[];
  readonly files: readonly SharedAttachment[];
  readonly links: readonly SharedLink[];
}

const DATE = new Intl.DateTimeFormat("ru-RU", { day: "numeric", month: "short", year: "numeric" });

/** A message is read once, and its items keep their objects, so a new page redraws no tile. */
const itemsByMessage = new WeakMap<Message, readonly SharedContentItem[]>();

/** Of two copies of a message the later one counts. A link that was sent again belongs to its newest message. */
export function collectSharedContent(messages: Iterable<Message>): SharedItems {
  const unique = new Map(Array.from(messages, (message) => [message.id, message]));
  const newestFirst = [...unique.values()]
    .filter((message) => sharedItemsOf(message).length > 0)
    .map((message) => ({ message, time: Date.parse(message.created_at) || 0 }))
    .sort((a, b) => b.time - a.time || (a.message.id < b.message.id ? 1 : -1));

  const media: SharedAttachment[] = [];
  const files: SharedAttachment[] = [];
  const links = new Map<string, SharedLink>();
  for (const item of newestFirst.flatMap(({ message }) => sharedItemsOf(message))) {
    if (item.kind !== "link") (item.kind === "file" ? files : media).push(item);
    else if (!links.has(item.url)) links.set(item.url, item);
  }
  return { media, files, links: [...links.values()] };
}

export function sharedItemsOf(message: Message): readonly SharedContentItem[] {
  const items = itemsByMessage.get(message) ?? (isVisibleMessage(message) ? readItems(message) : []);
  itemsByMessage.set(message, items);
  return items;
}

export function sharedDateText({ created_at }: Message): string {
  const time = Date.parse(created_at);
  return Number.isNaN(time) ? "Без даты" : DATE.format(time);
}

function readItems(message: Message): SharedContentItem[] {
  const { id, content_kind: contentKind, gif, sticker } = message;
  const items: SharedContentItem[] = [];

  function add(attachment: Attachment, word: string, stillKind: SharedAttachment["kind"] = attachment.kind) {
    const kind = attachment.kind === "video" ? "video" : stillKind;
    const subtitle = `${word} · ${sharedDateText(message)}`;
    items.push({ id: attachment.id, kind, title: decodeFileName(attachment.filename), subtitle, message, attachment });
  }

  for (const attachment of message.attachments ?? []) {
    if (!isVoiceAttachment(message, attachment)) add(attachment, CONTENT_NAMES[attachment.kind]);
  }
  if (contentKind === "gif" && gif) add(gifAttachment(`${id}:gif`, gif), CONTENT_NAMES.gif, "gif");
  if (contentKind === "sticker" && sticker)
    add(stickerAttachment(`${id}:sticker`, sticker), CONTENT_NAMES.sticker, "sticker");
  for (const [place, url] of (contentKind === "message" ? extractMessageLinks(message.body) : []).entries()) {
    items.push({ id: `${id}:link:${place}`, kind: "link", title: linkHostLabel(url), subtitle: url, url, message });
  }
  return items;
}

function isVoiceAttachment({ content_kind, voice }: Message, { id, filename }: Attachment): boolean {
  if (content_kind === "voice" || voice?.attachment_id === id) return true;
  return /^voice-\d+\.(wav|m4a|mp3|ogg|opus|webm|aac)$/i.test(filename);
}

function gifAttachment(id: string, { title, url, preview_url, mime_type, width, height }: MessageGif): Attachment {
  return {
    id,
    kind: mime_type?.startsWith("video/") ? "video" : "image",
    filename: title || CONTENT_NAMES.gif,
    mime_type: mime_type || "image/gif",
    size_bytes: 0,
    url,
    thumbnail_url: preview_url,
    width,
    height,
  };
}

function stickerAttachment(id: string, { title, asset_url: asset = "", preview_url, format }: Sticker): Attachment {
  const isVideo = format === "webm" || /\.webm($|[?#])|[?&]format=webm($|[&#])/i.test(asset);
  const stillType = format === "svg" ? "image/svg+xml" : "image/webp";
  return {
    id,
    kind: isVideo ? "video" : "image",
    filename: title || CONTENT_NAMES.sticker,
    mime_type: isVideo ? "video/webm" : stillType,
    size_bytes: 0,
    url: isVideo ? asset : preview_url || asset,
    thumbnail_url: preview_url,
  };
}
