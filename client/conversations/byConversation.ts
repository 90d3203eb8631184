export type ByConversation<T> = Readonly<Partial<Record<string, T>>>;

/** Sets a chat's value. No value, or an empty list, takes the chat out. */
export function withValue<T>(held: ByConversation<T>, conversationId: string, value: T | undefined): ByConversation<T> {
  const next = Array.isArray(value) && value.length === 0 ? undefined : value;
  if (held[conversationId] === next) return held;
  const { [conversationId]: _, ...others } = held;
  return next === undefined ? others : { ...others, [conversationId]: next };
}
