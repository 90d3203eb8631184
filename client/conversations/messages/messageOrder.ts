import type { Message } from "../../records/message.ts";
import { compareTimes } from "../ordering.ts";

type Placed = Pick<Message, "id" | "created_at">;

export function compareMessages(a: Placed, b: Placed): number {
  return compareTimes(a.created_at, b.created_at) || a.id.localeCompare(b.id);
}

/** One copy for each id, the last one given, in thread order. */
export function sortUniqueMessages(messages: Iterable<Message>): Message[] {
  const byId = new Map<string, Message>();
  for (const message of messages) byId.set(message.id, message);
  return [...byId.values()].sort(compareMessages);
}
