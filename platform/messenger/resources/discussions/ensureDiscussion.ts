import { addConversation, addMember, type Seat } from "../../chats/membership.ts";
import type { Conversation, Organisation, StoredMessage } from "../../organisation.ts";

/** The discussion of a post, made on first use. In a group it is a thread, which the chat list shows. */
export function ensureDiscussion(organisation: Organisation, seat: Seat, post: StoredMessage): Conversation {
  if (post.comments) return post.comments;
  const parent = seat.conversation;
  const details = { type: "group", spaceId: parent.spaceId, createdAt: post.createdAt } as const;
  const conversation = addConversation(organisation, details, []);
  conversation.callsEnabled = false;
  conversation.isPublic = parent.isPublic;
  conversation.discussion = {
    parent,
    post,
    isThread: parent.type === "group",
    starterId: seat.member.user.id,
    titleRevision: 0,
    revision: 0,
  };
  for (const { user } of parent.members.values()) addMember(conversation, user);
  (parent.discussions ??= []).push(conversation);
  return (post.comments = conversation);
}

export function nameThread(thread: Conversation, title: string): void {
  thread.title = title;
  if (thread.discussion) thread.discussion.titleRevision += 1;
}

export function threadHeadline(title: string): string {
  return `Заголовок: ${title}`;
}
