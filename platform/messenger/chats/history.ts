import { Refusal } from "../http/replies.ts";
import type { Conversation, Member, Organisation, StoredMessage } from "../organisation.ts";
import type { Seat } from "./membership.ts";

export function isVisibleTo(member: Member, message: StoredMessage): boolean {
  return !message.deleted && message.createdAt > member.clearedAt && !member.hiddenIds.has(message.id);
}

export function findMessage(organisation: Organisation, seat: Seat, id: string): StoredMessage | undefined {
  const message = organisation.messages.get(id);
  return message?.conversationId === seat.conversation.id ? message : undefined;
}

export function visibleMessage(organisation: Organisation, seat: Seat, id: string): StoredMessage {
  const message = findMessage(organisation, seat, id);
  if (!message || !isVisibleTo(seat.member, message)) throw messageNotFound();
  return message;
}

export function messageNotFound(): Refusal {
  return new Refusal(404, "message_not_found", "Сообщение не найдено.");
}

/** What the member sees that is earlier than a time, newest first. */
export function* messagesBefore({ conversation, member }: Seat, time = Infinity): Generator<StoredMessage, void> {
  for (let index = indexFrom(conversation, time) - 1; index >= 0; index--) {
    const message = conversation.messages[index];
    if (!message || message.createdAt <= member.clearedAt) return;
    if (isVisibleTo(member, message)) yield message;
  }
}

/** What the member sees that is later than a time, oldest first. */
export function* messagesAfter({ conversation, member }: Seat, time: number): Generator<StoredMessage, void> {
  for (let index = indexFrom(conversation, time + 1); index < conversation.messages.length; index++) {
    const message = conversation.messages[index];
    if (message && isVisibleTo(member, message)) yield message;
  }
}

/** A page with the target in its middle; where one side runs short, the other fills the page. */
export function messagesAround(seat: Seat, target: StoredMessage, limit: number): StoredMessage[] {
  const room = limit - 1;
  const older = messagesBefore(seat, target.createdAt).take(room).toArray();
  const newerRoom = Math.max(Math.ceil(room / 2), room - older.length);
  const newer = messagesAfter(seat, target.createdAt).take(newerRoom).toArray();
  return [...older.slice(0, room - newer.length).reverse(), target, ...newer];
}

export function lastMessage(seat: Seat): StoredMessage | undefined {
  return messagesBefore(seat).next().value ?? undefined;
}

/** The place of the first message that is not earlier than the time. */
function indexFrom({ messages }: Conversation, time: number): number {
  let low = 0;
  let high = messages.length;
  while (low < high) {
    const middle = (low + high) >>> 1;
    if ((messages[middle]?.createdAt ?? Infinity) < time) low = middle + 1;
    else high = middle;
  }
  return low;
}
