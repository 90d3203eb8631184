import type { ConversationReactionState, ConversationReadState } from "../../../client/records/conversation.ts";
import type { ReactionNotification } from "../../../client/records/message.ts";
import { displayName } from "../accounts/users.ts";
import type { StoredMessage, StoredReaction } from "../organisation.ts";
import { timeText } from "../timeText.ts";
import { isVisibleTo, lastMessage, messagesAfter } from "./history.ts";
import type { Seat } from "./membership.ts";

// Counters are worked out from the messages, so deleting, hiding and clearing cannot leave them wrong.
// An absent id is sent as "", because clients keep the fields that an update leaves out.

export function unreadState(seat: Seat) {
  const { user, readAt, markedUnread } = seat.member;
  const since = Math.min(readAt, (markedUnread?.from?.createdAt ?? Infinity) - 1);
  const unread = [...messagesAfter(seat, since)].filter((message) => message.senderId !== user.id);
  return {
    read_at: timeText(readAt),
    unread_count: Math.max(unread.length, markedUnread ? 1 : 0),
    oldest_unread_message_id: unread[0]?.id ?? "",
    manually_unread: Boolean(markedUnread),
  };
}

export function readStateRecord(seat: Seat): ConversationReadState {
  return { conversation_id: seat.conversation.id, reader_user_id: seat.member.user.id, ...unreadState(seat) };
}

/** Oldest first. */
export function unreadMentions({ member }: Seat): StoredMessage[] {
  return [...member.mentionedIn]
    .filter((message) => isVisibleTo(member, message))
    .filter((message) => message.mentions.some(({ userId, readAt }) => userId === member.user.id && !readAt))
    .sort((one, other) => one.createdAt - other.createdAt);
}

export function markMentionsRead({ member }: Seat, messages: StoredMessage[], time: number): void {
  for (const message of messages) {
    member.mentionedIn.delete(message);
    for (const mention of message.mentions) if (mention.userId === member.user.id) mention.readAt ??= time;
  }
}

export function reactionNotification({ id, messageId, emoji, user }: StoredReaction): ReactionNotification {
  return { id, message_id: messageId, emoji, actor_display_name: displayName(user) };
}

export function activityState(seat: Seat) {
  const { unseenReactions, lastReactionAt } = seat.member;
  const latest = unseenReactions.at(-1);
  return {
    last_activity_at: timeText(Math.max(lastMessage(seat)?.createdAt ?? seat.conversation.createdAt, lastReactionAt)),
    unseen_reaction_count: unseenReactions.length,
    latest_unseen_reaction: latest ? reactionNotification(latest) : null,
  };
}

export function reactionStateRecord(seat: Seat): ConversationReactionState {
  return { conversation_id: seat.conversation.id, ...activityState(seat) };
}

/** Nobody could ever see the reactions to a message that is gone, so they must not stay unseen. */
export function forgetUnreachableReactions(seat: Seat, messages: Map<string, StoredMessage>): void {
  seat.member.unseenReactions = seat.member.unseenReactions.filter((reaction) => {
    const message = messages.get(reaction.messageId);
    return message && isVisibleTo(seat.member, message) && message.reactions.includes(reaction);
  });
}
