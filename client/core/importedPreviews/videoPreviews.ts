import type { Message } from "../../records/message.ts";

export interface VideoPreview {
  videoId: string;
  address: string;
}

export function isImportedMessage(message: Message): boolean {
  return message.imported_from_provider === "telegram";
}

export function importedMessageKey(message: Message): string {
  return `${message.conversation_id}:${message.id}`;
}

/** In an imported message a video's preview picture can be an attachment of its own. These are they, by their ids. */
export function importedVideoPreviews(message: Message): Map<string, VideoPreview> {
  const previews = new Map<string, VideoPreview>();
  if (!isImportedMessage(message)) return previews;
  for (const { id, kind, thumbnail_url: address = "" } of message.attachments ?? []) {
    const previewId = attachmentIdIn(address);
    if (kind === "video" && previewId && previewId !== id) previews.set(previewId, { videoId: id, address });
  }
  return previews;
}

/** Also true for a preview picture that the import mistook for a video. */
export function hasImportedVideoPreviews(message: Message): boolean {
  if (!isImportedMessage(message)) return false;
  const mistaken = message.attachments?.some(
    ({ kind, filename }) => kind === "video" && /_thumb\.(jpe?g|png|gif)$/i.test(filename),
  );
  return mistaken || importedVideoPreviews(message).size > 0;
}

export function attachmentIdIn(address: string | undefined): string | undefined {
  return /\/v1\/attachments\/([^/?#]+)(?:[?#]|$)/.exec(address ?? "")?.[1];
}
