import { getFileEditMeta } from "../../core/media/fileEditMeta.ts";
import { CONTENT_NAMES } from "../../core/messageText/messagePreviewRules.ts";
import { bodyWithoutSpoilers } from "../../core/messageText/spoilers.ts";
import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import {
  isSvg,
  isSignedByChannel,
  type Attachment,
  type Mention,
  type Message,
  type MessageGif,
  type MessagePart,
  type MessagePreview,
  type Reaction,
  type Sticker,
} from "../../records/message.ts";
import { personName } from "../../records/user.ts";
import type { OutgoingPoll } from "../sending/outgoing.ts";

/** What an unconfirmed message needs to know of the signed-in user. */
export interface MessageAuthor {
  id: string;
  display_name?: string;
  first_name?: string;
  last_name?: string;
  phone_last4?: string;
  avatar_url?: string;
}

export interface OutgoingMessage {
  clientRequestId: string;
  body?: string;
  mentions?: readonly Mention[];
  files?: readonly File[];
  parts?: MessagePart[];
  sticker?: Sticker;
  gif?: MessageGif;
  poll?: OutgoingPoll;
  voiceDurationMs?: number;
  replyTarget?: Message | null;
}

export function buildOptimisticMessage(user: MessageAuthor, conversationId: string, request: OutgoingMessage): Message {
  const copy = pendingCopy(user, conversationId, request.clientRequestId);
  const attachments = (request.files ?? []).map((file, index) => buildLocalAttachment(copy.id, file, index));
  const total = attachments.reduce((sum, attachment) => sum + attachment.size_bytes, 0);
  const message: Message = {
    ...copy,
    body: request.body ?? "",
    parts: request.parts,
    ...specialContent(request, attachments[0]),
    mentions: (request.mentions ?? []).map((mention) => ({
      ...mention,
      message_id: copy.id,
      conversation_id: conversationId,
    })),
    attachments,
    upload_progress: attachments.length > 0 ? { loaded: 0, total } : undefined,
    reply_to_message_id: request.replyTarget?.id,
  };
  return attachReplyPreview(message, request.replyTarget);
}

/** Stands for a picked file until the server has stored it. */
export function buildLocalAttachment(messageId: string, file: File, index: number): Attachment {
  const { asFile, prepared } = getFileEditMeta(file) ?? {};
  const type = asFile || isSvg(file.type) ? "" : file.type;
  const kind = type.startsWith("image/") ? "image" : type.startsWith("video/") ? "video" : "file";
  const url = URL.createObjectURL(file);
  return {
    id: `${messageId}-attachment-${index}`,
    kind,
    filename: file.name,
    mime_type: file.type || "application/octet-stream",
    size_bytes: file.size,
    ...(typeof prepared === "object" && prepared),
    url,
    thumbnail_url: kind === "image" ? url : undefined,
  };
}

/** A stored copy's attachments with addresses that hold in this page. Those without a file get none. */
export function localMedia({ id, attachments, voice }: Message, files: readonly File[]): Partial<Message> {
  const renewed = attachments?.map((attachment, index) => {
    const file = files[index];
    return file ? buildLocalAttachment(id, file, index) : { ...attachment, url: "", thumbnail_url: undefined };
  });
  return {
    attachments: renewed,
    voice: voice && { ...voice, url: renewed?.[0]?.url ?? "" },
    upload_progress: undefined,
  };
}

/** As the server will answer. */
export function withToggledReaction(message: Message, emoji: string, user: MessageAuthor): Message {
  const { reactions = [] } = message;
  const held = reactions.find((reaction) => reaction.emoji === emoji);
  const { count = 0, reacted_by_me = false, users = [] } = held ?? {};
  const me = { user_id: user.id, display_name: personName(user), avatar_url: user.avatar_url };
  const changed: Reaction = {
    emoji,
    count: count + (reacted_by_me ? -1 : 1),
    reacted_by_me: !reacted_by_me,
    users: reacted_by_me ? users.filter(({ user_id }) => user_id !== user.id) : [...users, me],
  };
  const all = held ? reactions.map((reaction) => (reaction === held ? changed : reaction)) : [...reactions, changed];
  return { ...message, reactions: all.filter((reaction) => reaction.count > 0) };
}

function pollAsText({ question, options }: OutgoingPoll): string {
  return [`📊 ${question.trim()}`, ...options.map((option, index) => `${index + 1}. ${option.trim()}`)].join("\n");
}

export function buildReplyPreview(message: Message): MessagePreview {
  const { content_kind, sticker, voice, gif } = message;
  const preview = { ...quotedAuthor(message), content_kind };
  if (content_kind === "sticker" && sticker) return { ...preview, sticker_title: sticker.title };
  if (content_kind === "voice" && voice) return { ...preview, voice_label: CONTENT_NAMES.voice };
  if (content_kind === "gif" && gif) return { ...preview, gif_title: gif.title || CONTENT_NAMES.gif };
  const nameless = message.attachments?.length ? "Вложение" : CONTENT_NAMES.message;
  return { ...preview, body: bodyWithoutSpoilers(message) || nameless };
}

export function attachReplyPreview(message: Message, replyTarget: Message | null | undefined): Message {
  if (!replyTarget || message.reply_preview || message.reply_to_message_id !== replyTarget.id) return message;
  return { ...message, reply_preview: buildReplyPreview(replyTarget) };
}

/** The text for a send that the server refused as too large; empty for any other failure. */
export function fileTooLargeMessage(error: unknown): string {
  if (!(error instanceof Error)) return "";
  // As a whole word: the message of a time-out names the path, and an id may hold these digits.
  const tooLarge = hasErrorStatus(error, 413) || /\b413\b|too large|слишком большой/i.test(error.message);
  return tooLarge ? "Файл слишком большой для отправки. Выберите файл поменьше и попробуйте снова." : "";
}

export function pendingCopy(user: MessageAuthor, conversationId: string, clientRequestId: string): Message {
  return {
    id: `local-${clientRequestId}`,
    conversation_id: conversationId,
    client_request_id: clientRequestId,
    created_at: new Date().toISOString(),
    sender_id: user.id,
    sender_label: personName(user) || (user.phone_last4 ? `•••${user.phone_last4}` : "Вы"),
    sender_avatar_url: user.avatar_url,
    content_kind: "message",
    body: "",
    reactions: [],
    delivery_status: "pending",
  };
}

function specialContent(request: OutgoingMessage, audio: Attachment | undefined): Partial<Message> {
  const { sticker, gif, poll, voiceDurationMs } = request;
  if (sticker) return { content_kind: "sticker", sticker };
  if (poll)
    return { content_kind: "poll", body: pollAsText(poll), pending_poll: { ...poll, options: [...poll.options] } };
  if (gif) return { content_kind: "gif", gif: { ...gif } };
  if (voiceDurationMs === undefined || !audio) return {};
  const { id, url, mime_type, size_bytes } = audio;
  return {
    content_kind: "voice",
    voice: { attachment_id: id, url, mime_type, size_bytes, duration_ms: voiceDurationMs },
  };
}

export function quotedAuthor(message: Message): MessagePreview {
  const { id, sender_id, sender_label, display_author } = message;
  if (isSignedByChannel(message)) return { message_id: id, sender_label: display_author?.label };
  return { message_id: id, sender_id, sender_label };
}
