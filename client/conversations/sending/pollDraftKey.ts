/** Where the poll that is being written for a chat is stored. Without a chat, the start of all the user's keys. */
export function pollDraftKey(userId: string, conversationId = ""): string {
  return `velmo.poll-draft.${userId}:${conversationId}`;
}
