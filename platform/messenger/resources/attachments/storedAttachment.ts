import { randomUUID } from "node:crypto";
import { type Attachment, type AttachmentKind, isHeavyPicture } from "../../../../client/records/message.ts";
import { isVisibleTo } from "../../chats/history.ts";
import { findSeat, type Seat } from "../../chats/membership.ts";
import type { FileStore, UploadedFile } from "../../fileStore.ts";
import { Refusal } from "../../http/replies.ts";
import type { Organisation, StoredAttachment, StoredFile, StoredMessage } from "../../organisation.ts";
import { previewRecord, queuedPreview } from "../officePreviews/previewRecord.ts";
import { pictureSize } from "./pictureSize.ts";

/** Twice the widest picture of a chat, for dense screens. */
export const THUMBNAIL_SIDE = 840;

export function storeAttachment(files: FileStore, upload: UploadedFile, asFile = false): StoredAttachment {
  return attachmentOf(files.store(upload), upload.bytes, asFile);
}

/** Of a file that is in the store already. `head`: its first bytes, which tell how large its picture is. */
export function attachmentOf(file: StoredFile, head: Uint8Array, asFile = false): StoredAttachment {
  const size = pictureSize(head);
  const kind = asFile || isHeavyPicture({ mime_type: file.type, ...size }) ? "file" : attachmentKind(file.type);
  return {
    ...file,
    id: randomUUID(),
    kind,
    ...(kind !== "file" && size),
    ...(kind === "video" && { playback: "processing" }),
    ...(kind === "file" && { preview: queuedPreview(file) }),
  };
}

export function attachmentRecord(attachment: StoredAttachment): Attachment {
  const { id, kind, name, type, size, width, height, playback } = attachment;
  const url = `/v1/attachments/${id}`;
  return {
    id,
    kind,
    filename: name,
    mime_type: type,
    size_bytes: size,
    url,
    thumbnail_url: hasThumbnail(attachment) ? `${url}/thumbnail` : undefined,
    width,
    height,
    preview: previewRecord(attachment),
    playback_status: playback,
    ...(playback === "ready" && { playback_url: `${url}/playback`, playback_mime_type: type }),
  };
}

/** A small picture is its own thumbnail, and a GIF would stop moving. */
export function hasThumbnail({ kind, type, width = 0, height = 0, thumbnail }: StoredAttachment): boolean {
  return Boolean(thumbnail) || (kind === "image" && type !== "image/gif" && Math.max(width, height) > THUMBNAIL_SIDE);
}

/** A small copy of the message's first picture. One that could not be measured cannot be drawn as it is either. */
export function pictureAddress({ attachments }: StoredMessage): string | undefined {
  const picture = attachments.find(({ kind, width }) => kind === "image" && width);
  const record = picture && attachmentRecord(picture);
  return record?.thumbnail_url ?? record?.url;
}

/** Whoever sees the message may read its files. */
export function visibleAttachment(
  organisation: Organisation,
  userId: string,
  attachmentId: string,
): { seat: Seat; message: StoredMessage; attachment: StoredAttachment } {
  const message = organisation.messagesByAttachment.get(attachmentId);
  const seat = message && findSeat(organisation, message.conversationId, userId);
  const attachment = message?.attachments.find(({ id }) => id === attachmentId);
  if (!seat || !attachment || !isVisibleTo(seat.member, message)) throw attachmentNotFound();
  return { seat, message, attachment };
}

export function attachmentNotFound(): Refusal {
  return new Refusal(404, "attachment_not_found", "Вложение не найдено.");
}

function attachmentKind(type: string): AttachmentKind {
  if (type.startsWith("image/")) return "image";
  return type.startsWith("video/") ? "video" : "file";
}
