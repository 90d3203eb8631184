import { isConfirmedMessage, type Message } from "../../records/message.ts";

export interface UnreadFacts {
  readonly messages: readonly Message[];
  readonly currentUserId: string;
  readonly unreadCount: number;
  readonly oldestUnreadMessageId: string;
}

/** Where the unread part begins: the server's word when that message is loaded, else counted back from the chat's end. */
export function findUnreadAnchor(facts: UnreadFacts, reachesEnd: boolean): string {
  const { messages, currentUserId, unreadCount, oldestUnreadMessageId } = facts;
  if (unreadCount <= 0) return "";
  if (messages.some((message) => message.id === oldestUnreadMessageId)) return oldestUnreadMessageId;
  if (!reachesEnd) return "";
  const incoming = messages.filter((message) => message.sender_id !== currentUserId);
  return incoming[Math.max(incoming.length - unreadCount, 0)]?.id ?? "";
}

/** The messages that can still be reported as read, oldest first. */
export function remainingUnreadIds(facts: UnreadFacts, unreadAnchorId: string, lastReportedReadId: string): string[] {
  const { messages, currentUserId, unreadCount, oldestUnreadMessageId } = facts;
  if (unreadCount <= 0) return [];
  const placeOf = (id: string) => messages.findLastIndex((message) => message.id === id);
  // The first of them may be deleted while one reads on.
  const startHere = placeOf(lastReportedReadId) + 1 || placeOf(unreadAnchorId);
  // Another device may have read on.
  const start = Math.max(startHere, placeOf(oldestUnreadMessageId));
  if (start < 0) return [];
  return messages
    .slice(start)
    .filter((message) => message.sender_id !== currentUserId && isConfirmedMessage(message))
    .map((message) => message.id);
}

export function unreadMentionIds(messages: readonly Message[], currentUserId: string): string[] {
  return messages
    .filter((message) => message.mentions?.some((mention) => mention.user_id === currentUserId && !mention.read_at))
    .map((message) => message.id);
}
