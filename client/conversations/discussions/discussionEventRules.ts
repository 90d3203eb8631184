/** What an event of a discussion may have changed outside that discussion. */
export interface DiscussionEventScopes {
  /** The thread's row in the chat list. */
  readonly list: boolean;
  /** The count and the faces under the post. */
  readonly parentHistory: boolean;
  readonly mentions: boolean;
}

const OF_THE_RECORD = /^discussion\.conversation\.(created|updated)$/;
const OF_THE_COMMENTS = /^discussion\.(message\.(created|updated)|messages\.hidden|conversation\.cleared|unavailable)$/;

export function discussionEventScopes(type: string, readerId: unknown, userId: string): DiscussionEventScopes {
  const list = OF_THE_RECORD.test(type);
  const parentHistory = list || OF_THE_COMMENTS.test(type);
  const isOwnRead = type === "discussion.conversation.read_updated" && readerId === userId;
  return { list, parentHistory, mentions: parentHistory || isOwnRead };
}
