import { bodyWithoutSpoilers } from "../../../client/core/messageText/spoilers.ts";
import type {
  Message,
  MessageContentKind,
  MessagePreview,
  MessageVoice,
  Reaction,
} from "../../../client/records/message.ts";
import { photoAddress } from "../accounts/photos.ts";
import { displayName, userById } from "../accounts/users.ts";
import type { Conversation, Member, Organisation, StoredMessage } from "../organisation.ts";
import { attachmentRecord } from "../resources/attachments/storedAttachment.ts";
import { pollRecord } from "../resources/polls/storedPoll.ts";
import { timeText } from "../timeText.ts";
import { commentsSummary } from "./discussionFields.ts";
import { isVisibleTo } from "./history.ts";
import { canManage, canModerate, canSend, isGroup, type Seat } from "./membership.ts";

const VOICE_LABEL = "Голосовое сообщение";

/** A message as one member sees it. */
export function messageRecord(organisation: Organisation, seat: Seat, message: StoredMessage): Message {
  const { conversation, member } = seat;
  const sender = userById(organisation, message.senderId);
  const replyTarget = organisation.messages.get(message.replyToId ?? "");
  return {
    id: message.id,
    conversation_id: conversation.id,
    client_request_id: message.clientRequestId,
    created_at: timeText(message.createdAt),
    edited_at: timeText(message.editedAt),
    sender_id: sender.id,
    sender_label: displayName(sender),
    sender_avatar_url: photoAddress("users", sender),
    sender_is_virtual: sender.isVirtual,
    sender_virtual_badge: sender.isVirtual ? "virtual" : undefined,
    is_own: sender === member.user,
    content_kind: contentKind(message),
    deleted_for_all: Boolean(message.deleted),
    body: message.body,
    parts: message.parts,
    mentions: message.mentions.map(({ userId, start, end, label, readAt }) => ({
      user_id: userId,
      start,
      end,
      label,
      read_at: timeText(readAt),
      message_id: message.id,
      conversation_id: conversation.id,
    })),
    attachments: message.attachments.map(attachmentRecord),
    gif: message.gif,
    sticker: message.sticker,
    poll: message.poll && pollRecord(seat, message.poll),
    metadata: message.metadata,
    voice: voiceRecord(message),
    ...transcriptFields(message),
    reply_to_message_id: message.replyToId,
    reply_preview: replyTarget && replyPreview(organisation, member, replyTarget),
    forwarded_from_message_id: message.forwardedFrom?.message_id,
    forward_preview: message.forwardedFrom,
    imported_from_provider: message.importedFrom,
    reactions: reactionRecords(member, message),
    capabilities: messageRights(seat, message),
    ...(sender === member.user && deliveryState(conversation, message)),
    ...(conversation.type === "channel" && {
      display_author: { label: message.signedByChannel ? conversation.title : displayName(sender) },
      view_count: message.viewedAt?.size ?? 0,
    }),
    discussion: commentsSummary(organisation, seat, message),
  };
}

export function messageRights(seat: Seat, message: StoredMessage) {
  const own = message.senderId === seat.member.user.id;
  return {
    can_edit: own && canSend(seat) && contentKind(message) === "message" && !message.forwardedFrom,
    can_delete: own || canModerate(seat),
    can_pin: canSend(seat),
    can_view_readers: isGroup(seat.conversation) && (seat.conversation.type === "channel" ? canManage(seat) : own),
  };
}

/** The people who were there to receive a message. What a service answers is for its client alone. */
export function recipientsOf(conversation: Conversation, message: StoredMessage): Member[] {
  const clientId = conversation.service?.clientId ?? message.senderId;
  return [...conversation.members.values()].filter(
    ({ user, joinedAt }) =>
      user.id !== message.senderId &&
      (message.senderId === clientId || user.id === clientId) &&
      // A direct chat may hold messages that are older than itself.
      (!isGroup(conversation) || (joinedAt < message.createdAt && !user.isVirtual)),
  );
}

export function hasRead(member: Member, message: StoredMessage): boolean {
  return member.readAt >= message.createdAt;
}

/** Wherever a post is quoted or found, one that the channel has signed does not give its sender away. */
export function namedAuthor(
  organisation: Organisation,
  message: StoredMessage,
): { sender_id: string; sender_label: string } {
  const channel = message.signedByChannel && organisation.conversations.get(message.conversationId);
  if (channel) return { sender_id: channel.id, sender_label: channel.title };
  return { sender_id: message.senderId, sender_label: displayName(userById(organisation, message.senderId)) };
}

export function messagePreview(organisation: Organisation, message: StoredMessage): MessagePreview {
  const kind = contentKind(message);
  return {
    message_id: message.id,
    ...namedAuthor(organisation, message),
    content_kind: kind,
    body: kind === "message" || kind === "poll" ? previewText(message) : undefined,
    sticker_title: message.sticker?.title,
    gif_title: message.gif && (message.gif.title || "GIF"),
    voice_label: kind === "voice" ? VOICE_LABEL : undefined,
  };
}

export function previewText(message: StoredMessage): string {
  const { body, attachments } = message;
  if (message.poll) return `📊 ${message.poll.question}`;
  if (message.gif) return "GIF";
  if (message.sticker) return "Стикер";
  if (message.voiceDurationMs) return VOICE_LABEL;
  if (body || !attachments[0]) return bodyWithoutSpoilers(message);
  if (attachments.length > 1) {
    const form = new Intl.PluralRules("ru").select(attachments.length);
    return `${attachments.length} ${form === "one" ? "вложение" : form === "few" ? "вложения" : "вложений"}`;
  }
  return { image: "Фото", video: "Видео", file: "Файл" }[attachments[0].kind];
}

function contentKind(message: StoredMessage): MessageContentKind {
  if (message.deleted) return "deleted";
  if (message.poll) return "poll";
  if (message.gif) return "gif";
  if (message.sticker) return "sticker";
  return message.voiceDurationMs ? "voice" : "message";
}

function replyPreview(organisation: Organisation, member: Member, target: StoredMessage): MessagePreview {
  return isVisibleTo(member, target)
    ? messagePreview(organisation, target)
    : { message_id: target.id, content_kind: "deleted", unavailable: true };
}

function deliveryState(conversation: Conversation, message: StoredMessage): Partial<Message> {
  const recipients = recipientsOf(conversation, message);
  const readers = recipients.filter((member) => hasRead(member, message));
  const readByAll = recipients.length > 0 && readers.length === recipients.length;
  return {
    delivery_status: readByAll ? "read" : "sent",
    ...(isGroup(conversation) && {
      read_by_user_ids: readers.map(({ user }) => user.id),
      read_recipient_user_ids: recipients.map(({ user }) => user.id),
      read_by_count: readers.length,
      read_recipient_count: recipients.length,
      read_by_all: readByAll,
    }),
  };
}

function reactionRecords(member: Member, message: StoredMessage): Reaction[] {
  return [...Map.groupBy(message.reactions, ({ emoji }) => emoji)].map(([emoji, reactions]) => ({
    emoji,
    count: reactions.length,
    reacted_by_me: reactions.some(({ user }) => user === member.user),
    users: reactions.map(({ user }) => ({
      user_id: user.id,
      display_name: displayName(user),
      avatar_url: photoAddress("users", user),
    })),
  }));
}

/** Empty texts are sent too: a client merges the record into the one it holds. */
function transcriptFields({ transcript, deleted }: StoredMessage): Partial<Message> | undefined {
  if (!transcript || deleted) return undefined;
  return {
    transcript_status: transcript.status,
    transcript_text: transcript.text ?? "",
    transcript_reason_code: transcript.reason ?? "",
    transcript_error_message: transcript.error ?? "",
    transcript_retry_eligible: Boolean(transcript.canRetry),
  };
}

function voiceRecord({ voiceDurationMs, attachments: [audio] }: StoredMessage): MessageVoice | undefined {
  if (!voiceDurationMs || !audio) return undefined;
  const { id, url, mime_type, size_bytes } = attachmentRecord(audio);
  return { attachment_id: id, url, mime_type, size_bytes, duration_ms: voiceDurationMs };
}
