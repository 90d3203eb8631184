import type { ConversationSummary } from "../../records/conversation.ts";
import { isConfirmedMessage, type Message } from "../../records/message.ts";

type ReadState = Pick<ConversationSummary, "read_at" | "unread_count" | "oldest_unread_message_id" | "manually_unread">;

/** The server tells messages apart by nanoseconds, which neither a `Date` nor a number can hold. */
export function readPositionNs(time: string): bigint {
  const milliseconds = Date.parse(time);
  if (Number.isNaN(milliseconds)) throw new Error("Invalid read acknowledgement position");
  const fraction = /\.(\d+)(?:z|[+-]\d\d:\d\d)$/i.exec(time)?.[1] ?? "";
  return BigInt(milliseconds) * 1_000_000n + BigInt(fraction.padEnd(9, "0").slice(3, 9));
}

export function isEarlierReadPosition(time: string | null | undefined, than: string | null | undefined): boolean {
  if (!time || !than || time === than) return false;
  return readPositionNs(time) < readPositionNs(than);
}

export function hasNewerReadState(offered: ReadState | null | undefined, other: ReadState): boolean {
  return Boolean(offered?.read_at) && (!other.read_at || isEarlierReadPosition(other.read_at, offered?.read_at));
}

/** The conversation itself, unless the offered copy has been read strictly further. */
export function mergeReadState<Conversation extends ReadState>(
  offered: ReadState | null | undefined,
  conversation: Conversation,
): Conversation {
  if (!offered || !hasNewerReadState(offered, conversation)) return conversation;
  const { read_at, unread_count, oldest_unread_message_id, manually_unread } = offered;
  return { ...conversation, read_at, unread_count, oldest_unread_message_id, manually_unread };
}

/** The fresh list may have been computed before the user read on, so a later held position survives it. */
export function mergeReadStates(
  fresh: readonly ConversationSummary[],
  held: readonly ConversationSummary[],
): ConversationSummary[] {
  const heldById = new Map(held.map((conversation) => [conversation.id, conversation]));
  return fresh.map((conversation) => mergeReadState(heldById.get(conversation.id), conversation));
}

/** @public The last one that the server has, among those that `accepts` lets pass. */
export function lastConfirmedMessageId(
  messages: readonly Message[],
  accepts: (message: Message) => boolean = () => true,
): string | undefined {
  return messages.findLast((message) => isConfirmedMessage(message) && accepts(message))?.id;
}
