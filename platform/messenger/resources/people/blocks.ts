/*
 * Lets a user block and unblock others, and keeps both sides' chat lists in step. The state is the
 * `blockedAt` map of the one who blocks, together with the `listed` flag on their seat in the
 * direct chat. Each change is stored first and announced afterwards, to the user's own seat and to
 * the peer's.
 */
import { personRecord, userById } from "../../accounts/users.ts";
import { tell, tellConversation } from "../../chats/announcements.ts";
import { findSeat } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";
import { timeText } from "../../timeText.ts";

/** The direct chat leaves the list of the one who blocks, and comes back whole when they unblock. */
export function blocks(messenger: Messenger): void {
  const { organisation } = messenger;

  // A map keeps the order of insertion, so reversing it puts the latest block first.
  messenger.route("GET /v1/user-blocks", ({ user }) => ({
    blocks: [...(user.blockedAt ?? [])]
      .reverse()
      .map(([id, time]) => ({ user: personRecord(userById(organisation, id)), created_at: timeText(time) })),
  }));

  messenger.route("PUT /v1/user-blocks/:user", ({ user, param }) => {
    const peer = userById(organisation, param("user"));
    blockUser(messenger, user, peer);
  });

  messenger.route("DELETE /v1/user-blocks/:user", ({ user, param }) => {
    const peer = userById(organisation, param("user"));
    // Unblocking someone who is not blocked ends here, with nothing announced.
    if (!user.blockedAt?.delete(peer.id)) return;
    const seat = directSeat(messenger, user, peer);
    // A direct chat without messages stays out of the list.
    if (seat && seat.conversation.messages.length > 0) {
      seat.member.listed = true;
      tellConversation(messenger, seat, "conversation.created");
    }
    tellPeer(messenger, peer, user);
  });
}

export function blockUser(messenger: Messenger, user: User, peer: User): void {
  const { realtime } = messenger;
  if (peer === user) throw new Refusal(400, "cannot_block_self", "Нельзя заблокировать самого себя.");
  // A repeated block keeps its first time and sends no second round of events.
  if (user.blockedAt?.has(peer.id)) return;
  (user.blockedAt ??= new Map()).set(peer.id, Date.now());
  const seat = directSeat(messenger, user, peer);
  if (seat?.member.listed) {
    seat.member.listed = false;
    tell(messenger, seat, "conversation.visibility_updated", { conversation_id: seat.conversation.id });
  }
  tellPeer(messenger, peer, user);
  // Each of the two is told to drop the other's status, whether or not they share a chat.
  realtime.publish(user.id, { type: "user.status.visibility_revoked", payload: { user_id: peer.id } });
  realtime.publish(peer.id, { type: "user.status.visibility_revoked", payload: { user_id: user.id } });
}

function directSeat({ organisation }: Messenger, user: User, peer: User) {
  return findSeat(organisation, user.directChatIds.get(peer.id) ?? "", user.id);
}

/**
 * Here the seat is the peer's own, hence the swapped arguments. A peer who does not list the chat
 * hears nothing of it.
 */
function tellPeer(messenger: Messenger, peer: User, user: User): void {
  const seat = directSeat(messenger, peer, user);
  if (seat?.member.listed) tellConversation(messenger, seat);
}
