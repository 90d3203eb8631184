import { userById } from "../../accounts/users.ts";
import { tell, tellConversation } from "../../chats/announcements.ts";
import { conversationRecord } from "../../chats/conversationRecord.ts";
import { addConversation, callerSeat, findSeat, listedSeats, seatIn } from "../../chats/membership.ts";
import { markRead } from "../../chats/reading.ts";
import { forgetUnreachableReactions } from "../../chats/unread.ts";
import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";

export function conversations(messenger: Messenger): void {
  const { organisation } = messenger;

  /** The chat with oneself is the saved messages. */
  function openDirectChat(user: User, peer: User) {
    if (user.blockedAt?.has(peer.id)) {
      throw new Refusal(403, "user_blocked", "Вы заблокировали этого пользователя. Разблокируйте его в своём профиле.");
    }
    let seat = findSeat(organisation, user.directChatIds.get(peer.id) ?? "", user.id);
    if (seat?.member.listed) return conversationRecord(organisation, seat);
    if (!seat) {
      const conversation = addConversation(organisation, { type: peer === user ? "saved" : "dm" }, [user, peer]);
      for (const member of conversation.members.values()) member.listed = false;
      seat = seatIn(organisation, conversation.id, user.id);
    }
    seat.member.listed = true;
    return tellConversation(messenger, seat, "conversation.created");
  }

  messenger.route("GET /v1/conversations", ({ user }) => ({
    conversations: listedSeats(organisation, user).map((seat) => conversationRecord(organisation, seat)),
  }));

  messenger.route("POST /v1/conversations/dm", ({ user, body }) =>
    openDirectChat(user, userById(organisation, body.text("peer_user_id"))),
  );

  messenger.route("PUT /v1/conversations/saved", ({ user }) => openDirectChat(user, user));

  messenger.route("PUT /v1/conversations/:id/mute", (request) => {
    const seat = callerSeat(organisation, request);
    seat.member.muted = request.body.flag("muted");
    return tellConversation(messenger, seat);
  });

  messenger.route("POST /v1/conversations/:id/clear", (request) => {
    const seat = callerSeat(organisation, request);
    seat.member.clearedAt = seat.conversation.lastPostedAt;
    markRead(messenger, seat, seat.member.clearedAt, true);
    forgetUnreachableReactions(seat, organisation.messages);
    tell(messenger, seat, "conversation.cleared", { conversation_id: seat.conversation.id });
    tellConversation(messenger, seat);
  });
}
