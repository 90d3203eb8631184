import type { ConversationDiscussion, ConversationSummary } from "../../../client/records/conversation.ts";
import type { MessageDiscussion } from "../../../client/records/message.ts";
import { displayName } from "../accounts/users.ts";
import type { Conversation, Organisation, StoredMessage } from "../organisation.ts";
import { messagesAfter } from "./history.ts";
import { findSeat, type Seat } from "./membership.ts";
import { unreadMentions, unreadState } from "./unread.ts";

const RECENT_COMMENTERS = 3;

/** Marks the record and every event of a discussion. */
export function discussionBlock({ id, title, discussion }: Conversation): ConversationDiscussion | undefined {
  return (
    discussion && {
      conversation_id: id,
      parent_conversation_id: discussion.parent.id,
      parent_message_id: discussion.post.id,
      is_thread: discussion.isThread,
      title,
      title_revision: discussion.titleRevision,
      revision: discussion.revision,
    }
  );
}

/** What a post says of its comments to one reader; also while they are off, for they may be switched on again. */
export function commentsSummary(
  organisation: Organisation,
  reader: Seat,
  post: StoredMessage,
): MessageDiscussion | undefined {
  const member = post.comments?.members.get(reader.member.user.id);
  if (!post.comments || !member || post.deleted) return undefined;
  const seat = { conversation: post.comments, member };
  const comments = [...messagesAfter(seat, 0)];
  const commenterIds = new Set(comments.map(({ senderId }) => senderId).reverse());
  return {
    comment_count: comments.length,
    unread_count: unreadState(seat).unread_count,
    revision: seat.conversation.discussion?.revision,
    recent_commenters: [...commenterIds]
      .slice(0, RECENT_COMMENTERS)
      .flatMap((id) => organisation.users.get(id) ?? [])
      .map((user) => ({
        user_id: user.id,
        display_name: displayName(user),
        avatar_version: user.photo && user.photoVersion,
      })),
  };
}

export function commentMentionFields(organisation: Organisation, { conversation, member }: Seat) {
  const mentions = (conversation.discussions ?? []).flatMap(({ id, discussion }) => {
    const seat = findSeat(organisation, id, member.user.id);
    return seat && discussion ? unreadMentions(seat).map((comment) => ({ comment, post: discussion.post })) : [];
  });
  const [oldest] = mentions.sort((one, other) => one.comment.createdAt - other.comment.createdAt);
  return {
    unread_comment_mentions_count: mentions.length,
    comment_mention_target: oldest
      ? { parent_conversation_id: conversation.id, parent_message_id: oldest.post.id, comment_id: oldest.comment.id }
      : null,
  } satisfies Partial<ConversationSummary>;
}
