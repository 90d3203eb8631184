import { randomUUID } from "node:crypto";
import type { AttachmentKind, MessageGif, MessagePreview } from "../../../client/records/message.ts";
import { Refusal } from "../http/replies.ts";
import type { RequestBody } from "../http/requestBody.ts";
import type { Organisation, StoredAttachment, StoredMention, StoredMessage } from "../organisation.ts";
import { findMessage, messageNotFound, visibleMessage } from "./history.ts";
import { seatIn, type Seat } from "./membership.ts";
import { messagePreview } from "./messageRecord.ts";
import type { MessageContent } from "./posting.ts";

const MAX_BODY_LENGTH = 65_536;

/** The checked content of a send. */
export function sentContent(organisation: Organisation, seat: Seat, request: RequestBody): MessageContent {
  if (request.has("poll") || request.text("sticker_id")) {
    throw new Refusal(422, "unsupported_content", "Локальный сервер не принимает опросы и стикеры.");
  }
  const replyToId = request.text("reply_to_message_id") || undefined;
  // The target may have been deleted while the reply was being written.
  if (replyToId && !findMessage(organisation, seat, replyToId)) throw messageNotFound();
  const attachments = uploadedAttachments(request);
  return checked({
    clientRequestId: request.text("client_request_id").trim() || undefined,
    body: request.text("body"),
    mentions: mentionsOf(seat, request),
    attachments,
    gif: gifOf(request),
    voiceDurationMs: (attachments.length > 0 && request.number("voice_duration_ms")) || undefined,
    replyToId,
    forwardedFrom: forwardSource(organisation, seat, request),
  });
}

/** The checked content of an edit. A mention that was read stays read. */
export function editedContent(seat: Seat, message: StoredMessage, request: RequestBody) {
  const uploads = uploadedAttachments(request);
  const keptIds = request.texts("keep_attachment_ids");
  const replacements = request.record("attachment_replacements");
  const inPlace = message.attachments.flatMap((attachment) => {
    if (replacements.has(attachment.id)) return uploads[replacements.number(attachment.id)] ?? [];
    return keptIds.includes(attachment.id) ? attachment : [];
  });
  return checked({
    body: request.text("body"),
    mentions: mentionsOf(seat, request).map((mention) => ({
      ...mention,
      readAt: message.mentions.find(({ userId }) => userId === mention.userId)?.readAt,
    })),
    attachments: [...inPlace, ...uploads.filter((upload) => !inPlace.includes(upload))],
  });
}

function checked<Content extends MessageContent>(content: Content): Content {
  if (!content.body.trim() && !content.attachments?.length && !content.gif) {
    throw new Refusal(400, "empty_message", "Сообщение не может быть пустым.");
  }
  if (content.body.length > MAX_BODY_LENGTH) {
    throw new Refusal(400, "message_too_long", "Сообщение слишком длинное. Разделите его на несколько.");
  }
  return content;
}

/** Only members can be mentioned, and only within the text. */
function mentionsOf({ conversation }: Seat, request: RequestBody): StoredMention[] {
  const { length } = request.text("body");
  return request
    .records("mentions")
    .map((mention) => ({
      userId: mention.text("user_id"),
      start: mention.number("start"),
      end: mention.number("end"),
      label: mention.text("label"),
    }))
    .filter(({ userId, start, end }) => conversation.members.has(userId) && start >= 0 && start < end && end <= length);
}

function uploadedAttachments(request: RequestBody): StoredAttachment[] {
  const documents = request
    .records("attachment_metadata")
    .filter((entry) => entry.flag("as_file"))
    .map((entry) => entry.number("index"));
  return request.files("attachments").map((file, index) => ({
    ...file,
    id: randomUUID(),
    kind: documents.includes(index) ? "file" : attachmentKind(file.type),
  }));
}

function attachmentKind(type: string): AttachmentKind {
  if (type.startsWith("image/")) return "image";
  return type.startsWith("video/") ? "video" : "file";
}

function gifOf(request: RequestBody): MessageGif | undefined {
  if (!request.text("gif_url")) return undefined;
  return {
    id: request.text("gif_id"),
    title: request.text("gif_title"),
    url: request.text("gif_url"),
    preview_url: request.text("gif_preview_url"),
    mime_type: request.text("gif_mime_type"),
    width: request.number("gif_width"),
    height: request.number("gif_height"),
  };
}

/** A forward of a forward still names the first author. */
function forwardSource(organisation: Organisation, seat: Seat, request: RequestBody): MessagePreview | undefined {
  const messageId = request.text("forwarded_from_message_id");
  if (!messageId) return undefined;
  const sourceSeat = seatIn(organisation, request.text("forwarded_from_conversation_id"), seat.member.user.id);
  const source = visibleMessage(organisation, sourceSeat, messageId);
  const { sender_id, sender_label } = source.forwardedFrom ?? messagePreview(organisation, source);
  return { message_id: source.id, sender_id, sender_label };
}
