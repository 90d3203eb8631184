/*
 * Moves a member's read position, marks chats as unread and tells who has read a message. Chat
 * position and mentions are kept apart: reading up to a message leaves its mentions to their own
 * route. The list of readers depends on the kind of chat, since channels record views on the
 * message and other chats are judged by each member's position.
 */
import { personRecord, userById } from "../../accounts/users.ts";
import { tellConversation } from "../../chats/announcements.ts";
import { findMessage, messageNotFound, visibleMessage } from "../../chats/history.ts";
import { callerSeat, requireRight } from "../../chats/membership.ts";
import { hasRead, messageRights, recipientsOf } from "../../chats/messageRecord.ts";
import { markRead } from "../../chats/reading.ts";
import { markMentionsRead, readStateRecord, unreadMentions } from "../../chats/unread.ts";
import { pageLimit } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import { timeText } from "../../timeText.ts";

export function readPositions(messenger: Messenger): void {
  const { organisation } = messenger;

  // Without an anchor, everything counts as read. Mentions are read one by one, as they come into view.
  messenger.route("POST /v1/conversations/:id/read", (request) => {
    const seat = callerSeat(organisation, request);
    const anchorId = request.body.text("last_visible_message_id");
    // An anchor that is not found gives undefined and ends in a refusal, instead of counting as no
    // anchor and marking the whole chat as read.
    const upTo = anchorId ? findMessage(organisation, seat, anchorId)?.createdAt : seat.conversation.lastPostedAt;
    if (upTo === undefined) throw messageNotFound();
    markRead(messenger, seat, upTo, request.body.flag("clear_manual_unread"));
    return readStateRecord(seat);
  });

  messenger.route("POST /v1/conversations/:id/unread", (request) => {
    const seat = callerSeat(organisation, request);
    const fromId = request.body.text("message_id");
    // The mark is an object in both cases; an undefined "from" means that the chat is marked
    // without a particular message.
    seat.member.markedUnread = { from: fromId ? visibleMessage(organisation, seat, fromId) : undefined };
    return tellConversation(messenger, seat);
  });

  messenger.route("POST /v1/conversations/:id/mentions/read", (request) => {
    const seat = callerSeat(organisation, request);
    const ids = request.body.texts("message_ids");
    const now = Date.now();
    // Ids that are not among the unread mentions are passed over, yet the reply repeats all ids
    // that were sent.
    const read = unreadMentions(seat).filter(({ id }) => ids.includes(id));
    markMentionsRead(seat, read, now);
    return { conversation: tellConversation(messenger, seat), message_ids: ids, read_at: timeText(now) };
  });

  messenger.route("GET /v1/conversations/:id/messages/:message/readers", (request) => {
    const seat = callerSeat(organisation, request);
    const message = visibleMessage(organisation, seat, request.param("message"));
    requireRight(messageRights(seat, message).can_view_readers);
    const isPost = seat.conversation.type === "channel";
    // In a channel every member counts as a recipient, and readers come from the views stored on
    // the message.
    const recipients = isPost ? [...seat.conversation.members.values()] : recipientsOf(seat.conversation, message);
    const readers = isPost
      ? [...(message.viewedAt ?? [])].map(([id, readAt]) => ({ user: userById(organisation, id), readAt }))
      : recipients.filter((member) => hasRead(member, message));
    // The cursor is an offset into the list, and anything that is not a number starts at 0. With
    // 120 readers and pages of 50, the cursors are "50", "100" and then "".
    const start = Number(request.query.get("cursor")) || 0;
    const end = start + pageLimit(request.query, 50);
    // The counts cover the whole list and not the page. With no recipients, read_by_all is false,
    // although 0 equals 0.
    return {
      readers: readers
        .slice(start, end)
        .map(({ user, readAt }) => ({ ...personRecord(user), read_at: timeText(readAt) })),
      read_count: readers.length,
      recipient_count: recipients.length,
      read_by_all: recipients.length > 0 && readers.length === recipients.length,
      next_cursor: end < readers.length ? String(end) : "",
    };
  });
}
