import { messagePreviewText } from "../../core/messageText/messagePreviewRules.ts";
import { isEarlierReadPosition } from "../../core/reading/readPosition.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { isOwnMessage, isUnsentMessage, isVisibleMessage, type Message } from "../../records/message.ts";
import { activityTime } from "./listOrder.ts";

type Entry = ConversationSummary;

/** The entry after someone else's message: its preview, its place and its counters. */
export function withIncomingMessage(entry: Entry, message: Message, userId: string): Entry {
  // A copy of the chat that names this message as its last has counted it already.
  if (entry.last_message_id === message.id) return entry;
  if (!showsUnsentMessage(entry) && hasLaterMessage(entry, message)) return entry;
  const next = asLastMessage(entry, message, userId);
  if (isOwnMessage(message, userId) || message.imported_from_provider || !isVisibleMessage(message)) return next;

  if (!entry.read_at || isEarlierReadPosition(entry.read_at, message.created_at)) {
    // The "1" of a chat that was marked unread with nothing new in it stands for no message.
    const isMarkAlone = entry.manually_unread && !entry.oldest_unread_message_id;
    const unread = isMarkAlone ? 0 : (entry.unread_count ?? 0);
    next.unread_count = unread + 1;
    if (!unread) next.oldest_unread_message_id = message.id;
  }
  if (message.mentions?.some((mention) => mention.user_id === userId && !mention.read_at)) {
    next.has_unread_mentions = true;
    next.unread_mentions_count = (entry.unread_mentions_count ?? 0) + 1;
    next.oldest_unread_mention_message_id = entry.oldest_unread_mention_message_id || message.id;
  }
  return next;
}

/** The entry after an own message. A send may be confirmed after what was written next, and then changes nothing. */
export function withOwnMessage(entry: Entry, message: Message, userId: string): Entry {
  if (entry.last_message_id === `local-${message.client_request_id}`) {
    // The server's time replaces that of this device's clock.
    return { ...asLastMessage(entry, message, userId), last_activity_at: message.created_at };
  }
  if (!isUnsentMessage(message) && (showsUnsentMessage(entry) || hasLaterMessage(entry, message))) return entry;
  return asLastMessage(entry, message, userId);
}

/** The entry after a message was edited or deleted. Nothing moves. */
export function withChangedMessage(entry: Entry, message: Message, userId: string): Entry {
  const isLast = entry.last_message_id
    ? entry.last_message_id === message.id
    : entry.last_message_at === message.created_at;
  return isLast ? { ...entry, ...previewOf(message, userId) } : entry;
}

function asLastMessage(entry: Entry, message: Message, userId: string): Entry {
  const { id, created_at } = message;
  const last_activity_at = activityTime(entry) < created_at ? created_at : activityTime(entry);
  return {
    ...entry,
    ...previewOf(message, userId),
    last_message_id: id,
    last_message_at: created_at,
    last_activity_at,
  };
}

function previewOf(message: Message, userId: string): Partial<Entry> {
  return {
    last_message_preview: messagePreviewText(message),
    last_message_sender_label: isOwnMessage(message, userId) ? "Вы" : message.sender_label,
    last_message_sender_avatar_url: message.sender_avatar_url,
  };
}

function hasLaterMessage(entry: Entry, message: Message): boolean {
  return isEarlierReadPosition(message.created_at, entry.last_message_at);
}

/** Its time then comes from this device's clock, and says nothing about the server's order. */
function showsUnsentMessage(entry: Entry): boolean {
  return Boolean(entry.last_message_id?.startsWith("local-"));
}
