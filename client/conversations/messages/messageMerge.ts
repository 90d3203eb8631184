import { isOwnMessage, isUnsentMessage, type Message } from "../../records/message.ts";
import { exchangeSorted } from "../ordering.ts";
import { keepIfSame, keepListIfSame } from "../../records/sameRecord.ts";
import { compareMessages } from "./messageOrder.ts";

export function requestIdOf(message: Message): string {
  return message.client_request_id?.trim() ?? "";
}

/** An unconfirmed copy and the server's have different ids, but the same request id. */
export function isSameMessage(a: Message, b: Message): boolean {
  return a.id === b.id || (requestIdOf(b) !== "" && requestIdOf(a) === requestIdOf(b));
}

export function ownMessageWithStatus(message: Message, userId: string): Message {
  return !message.delivery_status && isOwnMessage(message, userId) ? { ...message, delivery_status: "sent" } : message;
}

/** The new copy over the held one. What a message replies to or forwards stays even when the new copy omits it. */
export function mergeMessageSnapshot(held: Message | undefined, next: Message): Message {
  if (!held) return next;
  return {
    ...held,
    ...next,
    forwarded_from_message_id: next.forwarded_from_message_id || held.forwarded_from_message_id,
    forward_preview: next.forward_preview ?? held.forward_preview,
    reply_to_message_id: next.reply_to_message_id || held.reply_to_message_id,
    reply_preview: next.reply_preview ?? held.reply_preview,
  };
}

/** Views and comment counts never go back because a copy was slow on its way. */
export function mergeMessageCounters(held: Message, next: Message): Message {
  if (next.view_count === undefined && !next.discussion) return next;
  const view_count = Math.max(held.view_count ?? 0, next.view_count ?? 0);
  if (held.deleted_for_all) return { ...held, view_count };
  const behind =
    held.discussion && next.discussion && (next.discussion.revision ?? 0) < (held.discussion.revision ?? 0);
  return { ...next, view_count, discussion: behind ? held.discussion : (next.discussion ?? held.discussion) };
}

/** A sorted list with one message added, or merged into its held copy. */
export function withMessage(messages: readonly Message[], message: Message, existingOnly: boolean): readonly Message[] {
  const held = messages.findLast((other) => isSameMessage(other, message));
  if (!held) return existingOnly ? messages : exchangeSorted(messages, undefined, message, compareMessages);
  if (isUnsentMessage(message) && !isUnsentMessage(held)) return messages;
  const merged = keepIfSame(held, mergeIntoHeld(held, message));
  return merged === held ? messages : exchangeSorted(messages, held, merged, compareMessages);
}

/** For a stretch that stops before the chat does. An unsent copy that the server has put beyond the gap leaves it. */
export function withMessageBeforeGap(messages: readonly Message[], message: Message): readonly Message[] {
  const last = messages.findLast((held) => !isUnsentMessage(held));
  if (last && compareMessages(message, last) <= 0) return withMessage(messages, message, true);
  return keepListIfSame(
    messages,
    messages.filter((held) => !isUnsentMessage(held) || !isSameMessage(held, message)),
  );
}

export function withoutMessages(messages: readonly Message[], ids: readonly string[]): readonly Message[] {
  return keepListIfSame(
    messages,
    messages.filter((message) => !ids.includes(message.id)),
  );
}

/** `change` must return the message itself when it has nothing to change, and must not move it. */
export function withEachMessage(messages: readonly Message[], change: (message: Message) => Message) {
  return keepListIfSame(messages, messages.map(change));
}

function mergeIntoHeld(held: Message, next: Message): Message {
  const merged = mergeMessageSnapshot(held, mergeMessageCounters(held, next));
  if (isUnsentMessage(held) && !isUnsentMessage(next)) {
    return { ...merged, upload_progress: undefined, pending_poll: undefined };
  }
  // The answer to a send can be slower than the receipt of someone who has read the message already.
  if (held.delivery_status === "read" && next.delivery_status === "sent") {
    const { delivery_status, read_by_user_ids, read_by_count, read_by_all } = held;
    return { ...merged, delivery_status, read_by_user_ids, read_by_count, read_by_all };
  }
  return merged;
}
