import type { ConversationActionResult } from "../../../../client/records/conversationDetails.ts";
import { userById } from "../../accounts/users.ts";
import { tell, tellConversation } from "../../chats/announcements.ts";
import { conversationRecord } from "../../chats/conversationRecord.ts";
import {
  addConversation,
  callerSeat,
  findSeat,
  listedSeats,
  peerOf,
  requireRight,
  seatIn,
  type Seat,
} from "../../chats/membership.ts";
import { markRead } from "../../chats/reading.ts";
import { forgetUnreachableReactions } from "../../chats/unread.ts";
import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";
import { timeText } from "../../timeText.ts";
import { blockUser } from "../people/blocks.ts";
import { removeFromFolder } from "./folders.ts";
import { canFindAgent } from "../agents/storedAgent.ts";
import { isLinkedFor, linkRecord, visibleLinks } from "../spaceFolders/linkRecord.ts";

export function conversations(messenger: Messenger): void {
  const { organisation } = messenger;

  /** The chat with oneself is the saved messages. */
  function openDirectChat(user: User, peer: User) {
    if (user.blockedAt?.has(peer.id)) {
      throw new Refusal(403, "user_blocked", "Вы заблокировали этого пользователя. Разблокируйте его в своём профиле.");
    }
    if (peer.isGuest) {
      throw new Refusal(
        403,
        "peer_without_account",
        "Этот клиент пишет без учётной записи. Ответьте в чате обращения.",
      );
    }
    let seat = findSeat(organisation, user.directChatIds.get(peer.id) ?? "", user.id);
    if (seat?.member.listed) return conversationRecord(organisation, seat);
    if (!seat) {
      requireRight(canFindAgent(organisation, user, peer) || isLinkedFor(organisation, peer, user));
      // The client opens an organiser's page only in a chat of its space.
      const details = { type: peer === user ? "saved" : "dm", spaceId: peer.agent?.spaceId } as const;
      const conversation = addConversation(organisation, details, [user, peer]);
      for (const member of conversation.members.values()) member.listed = false;
      seat = seatIn(organisation, conversation.id, user.id);
      messenger.happenings.emit("joined", conversation, [user, peer]);
    }
    seat.member.listed = true;
    return tellConversation(messenger, seat, "conversation.created");
  }

  function clearHistory(seat: Seat) {
    seat.member.clearedAt = seat.conversation.lastPostedAt;
    markRead(messenger, seat, seat.member.clearedAt, true);
    forgetUnreachableReactions(seat, organisation.messages);
  }

  messenger.route("GET /v1/conversations", ({ user, query }) => ({
    conversations: listedSeats(organisation, user)
      .filter(({ conversation }) => !conversation.discussion || query.get("include_threads") === "true")
      .map((seat) => conversationRecord(organisation, seat))
      .concat(visibleLinks(organisation, user).map((placed) => linkRecord(organisation, user, placed))),
  }));

  // Everyone in a space is a member of its public channels.
  messenger.route("GET /v1/channels/public", ({ user }) => ({
    channels: listedSeats(organisation, user)
      .filter(({ conversation }) => conversation.type === "channel" && conversation.isPublic)
      .map((seat) => conversationRecord(organisation, seat)),
  }));

  messenger.route("POST /v1/conversations/dm", ({ user, body }) =>
    openDirectChat(user, userById(organisation, body.text("peer_user_id"))),
  );

  messenger.route("PUT /v1/conversations/saved", ({ user }) => openDirectChat(user, user));

  // The threads of a group follow it, and can then be changed one by one.
  messenger.route("PUT /v1/conversations/:id/mute", (request) => {
    const seat = callerSeat(organisation, request);
    for (const conversation of [...(seat.conversation.discussions ?? []), seat.conversation]) {
      const member = conversation.members.get(request.user.id);
      if (!member) continue;
      member.muted = request.body.flag("muted");
      tellConversation(messenger, { conversation, member });
    }
    return conversationRecord(organisation, seat);
  });

  messenger.route("POST /v1/conversations/:id/clear", (request) => {
    const seat = callerSeat(organisation, request);
    clearHistory(seat);
    tell(messenger, seat, "conversation.cleared", { conversation_id: seat.conversation.id });
    tellConversation(messenger, seat);
  });

  // The chat comes back with its next message, but not into the folders and pins that it had.
  messenger.route("POST /v1/conversations/:id/delete-chat", (request): ConversationActionResult => {
    const { user, body } = request;
    const seat = callerSeat(organisation, request);
    const conversation_id = seat.conversation.id;
    const peer = peerOf(seat)?.user;
    const action = body.text("mode");
    if (!peer) throw new Refusal(400, "invalid_conversation_type", "Удалить у себя можно только личный чат.");
    if (action !== "delete" && action !== "block") throw new Refusal(400, "invalid_mode", "Неизвестное действие.");
    if (body.flag("delete_history_for_me")) clearHistory(seat);
    else markRead(messenger, seat, seat.conversation.lastPostedAt, true);
    Object.assign(seat.member, { listed: false, pins: [] });
    for (const folder of user.folders) removeFromFolder(folder, conversation_id);
    tell(messenger, seat, "conversation.visibility_updated", { conversation_id });
    if (action === "block") blockUser(messenger, user, peer);
    return { conversation_id, action, completed_at: timeText(Date.now()), global_delete: false };
  });
}
