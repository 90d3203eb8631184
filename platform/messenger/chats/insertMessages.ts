import type { Conversation, Organisation, StoredMessage } from "../organisation.ts";
import { indexContent } from "./posting.ts";

/** Puts older messages into their place. Whoever had read everything still has. */
export function insertMessages(
  organisation: Organisation,
  conversation: Conversation,
  messages: readonly StoredMessage[],
): void {
  const times = new Set(conversation.messages.map(({ createdAt }) => createdAt));
  for (const message of messages) {
    // No two messages of a conversation share a time.
    while (times.has(message.createdAt)) message.createdAt += 1;
    times.add(message.createdAt);
    organisation.messages.set(message.id, message);
    indexContent(organisation, conversation, message);
  }
  conversation.messages = [...conversation.messages, ...messages].sort((one, other) => one.createdAt - other.createdAt);
  const { lastPostedAt } = conversation;
  conversation.lastPostedAt = Math.max(lastPostedAt, conversation.messages.at(-1)?.createdAt ?? 0);
  for (const member of conversation.members.values()) {
    if (member.readAt >= lastPostedAt) member.readAt = conversation.lastPostedAt;
  }
}
