/*
 * Serves a chat's history and lets its members post, edit, delete and hide messages or show that
 * they are typing. Each request is first tied to the caller's seat in the chat, and messages are
 * looked up through that seat, so the lookup can depend on who asks. Rights are checked before
 * anything changes. Edits and deletions act on the message that all share, while hiding touches
 * only the caller's own membership.
 */
import type { MessagePage } from "../../../../client/records/message.ts";
import { announceTyping, tell } from "../../chats/announcements.ts";
import { announceChange, deleteMessage } from "../../chats/changes.ts";
import { conversationRecord } from "../../chats/conversationRecord.ts";
import { findMessage, messagesAround, messagesBefore, visibleMessage } from "../../chats/history.ts";
import { callerSeat, canSend, requireRight, type Seat } from "../../chats/membership.ts";
import { messageRecord, messageRights } from "../../chats/messageRecord.ts";
import { indexContent, postOnce } from "../../chats/posting.ts";
import { editedContent, sentContent } from "../../chats/sentContent.ts";
import { forgetUnreachableReactions, reactionNotification, unreadState } from "../../chats/unread.ts";
import { pageLimit } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { Organisation } from "../../organisation.ts";
import { timeText } from "../../timeText.ts";

export function messages(messenger: Messenger): void {
  const { organisation } = messenger;

  messenger.route("GET /v1/conversations/:id/messages", (request) =>
    historyPage(organisation, callerSeat(organisation, request), request.query),
  );

  messenger.route("POST /v1/conversations/:id/messages", (request) => {
    const seat = callerSeat(organisation, request);
    // The right to send and the content are worked out inside the callback, so postOnce decides by
    // the client's request id whether they are needed.
    const message = postOnce(messenger, seat, request.body.text("client_request_id"), () => {
      requireRight(canSend(seat));
      return sentContent(messenger, seat, request.body);
    });
    return messageRecord(organisation, seat, message);
  });

  messenger.route("PATCH /v1/conversations/:id/messages/:message", (request) => {
    const seat = callerSeat(organisation, request);
    const message = visibleMessage(organisation, seat, request.param("message"));
    requireRight(messageRights(seat, message).can_edit);
    // Changes the shared message in place, so whatever holds it sees the edit. The index and the
    // announcements come after, as they work from the new content.
    Object.assign(message, editedContent(messenger, seat, message, request.body), { editedAt: Date.now() });
    indexContent(organisation, seat.conversation, message);
    announceChange(messenger, seat.conversation, message);
    messenger.happenings.emit("edited", seat.conversation, message);
    return messageRecord(organisation, seat, message);
  });

  messenger.route("DELETE /v1/conversations/:id/messages/:message", (request) => {
    const seat = callerSeat(organisation, request);
    const message = visibleMessage(organisation, seat, request.param("message"));
    requireRight(messageRights(seat, message).can_delete);
    deleteMessage(messenger, seat.conversation, message);
    return messageRecord(organisation, seat, message);
  });

  messenger.route("POST /v1/conversations/:id/messages/hide", (request) => {
    const seat = callerSeat(organisation, request);
    // Ids that cannot be found are left out without an error, and the reply names only those that
    // were hidden.
    const message_ids = request.body.texts("message_ids").filter((id) => findMessage(organisation, seat, id));
    for (const id of message_ids) seat.member.hiddenIds.add(id);
    // Runs after the ids are added and before the record is built, so the reply describes the chat
    // as it is without these messages.
    forgetUnreachableReactions(seat, organisation.messages);
    const result = { message_ids, conversation: conversationRecord(organisation, seat) };
    tell(messenger, seat, "messages.hidden", result);
    return result;
  });

  messenger.route("POST /v1/conversations/:id/typing", (request) => {
    const seat = callerSeat(organisation, request);
    requireRight(canSend(seat));
    announceTyping(messenger, seat, request.body.flag("active"));
  });
}

/**
 * Gives a page either around one message or before a point in time, oldest message first in the
 * second case.
 */
function historyPage(organisation: Organisation, seat: Seat, query: URLSearchParams): MessagePage {
  const limit = pageLimit(query, 50);
  const aroundId = query.get("around_message_id");
  // A before_id that is found wins over the "before" date. If it is missing or unknown, the date
  // counts; if that cannot be parsed either, NaN turns into undefined and no upper bound is
  // passed.
  const before = findMessage(organisation, seat, query.get("before_id") ?? "")?.createdAt;
  const page = aroundId
    ? messagesAround(seat, visibleMessage(organisation, seat, aroundId), limit)
    : messagesBefore(seat, before ?? (Date.parse(query.get("before") ?? "") || undefined))
        .take(limit)
        .toArray()
        .reverse();
  const [oldest] = page;
  // Takes one step past the oldest message to see if there is more. A chat with exactly as many
  // messages as the limit thus gets no cursor, and neither does an empty page.
  const hasOlder = oldest && !messagesBefore(seat, oldest.createdAt).next().done;
  // Unseen reactions are sent only for messages on this page, so a client gets the others with the
  // pages they belong to.
  return {
    messages: page.map((message) => messageRecord(organisation, seat, message)),
    next_cursor: hasOlder ? { before_id: oldest.id, before_created_at: timeText(oldest.createdAt) } : undefined,
    oldest_unread_message_id: unreadState(seat).oldest_unread_message_id,
    unseen_reactions: seat.member.unseenReactions
      .filter(({ messageId }) => page.some(({ id }) => id === messageId))
      .map(reactionNotification),
  };
}
