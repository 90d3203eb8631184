import type { MessageStream, ReactionNotification } from "../../records/message.ts";
import { defineSlice } from "../../runtime/slice.ts";

export type ByConversation<T> = Readonly<Partial<Record<string, T>>>;

export interface Typist {
  readonly userId: string;
  readonly expiresAt: string;
}

/** One typist a chat: the one heard of last. */
export const typing = defineSlice("typing", "account", () => ({
  typingByConversation: {} as ByConversation<Typist>,
}));

/** Answers that assistants are still writing. */
export const assistantStreams = defineSlice("assistantStreams", "account", () => ({
  aiStreams: {} as ByConversation<readonly MessageStream[]>,
}));

export const reactionNotices = defineSlice("reactionNotices", "account", () => ({
  unseenReactions: {} as ByConversation<readonly ReactionNotification[]>,
  /** Reported as seen; the thread has yet to play their animation. */
  reactionAnimations: {} as ByConversation<readonly ReactionNotification[]>,
}));

/** Sets a chat's value. No value, or an empty list, takes the chat out. */
export function withValue<T>(held: ByConversation<T>, conversationId: string, value: T | undefined): ByConversation<T> {
  const next = Array.isArray(value) && value.length === 0 ? undefined : value;
  if (held[conversationId] === next) return held;
  const { [conversationId]: _, ...others } = held;
  return next === undefined ? others : { ...others, [conversationId]: next };
}
