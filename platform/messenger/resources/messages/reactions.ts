/*
 * Adds and withdraws reactions and keeps the list of those that a message's author has not seen
 * yet. One route serves as a switch: the same emoji from the same person a second time takes the
 * reaction back. The other lets a device claim unseen reactions. Both end by sending the affected
 * member's reaction state.
 */
import { randomUUID } from "node:crypto";
import { announceMessage, tell } from "../../chats/announcements.ts";
import { isVisibleTo, visibleMessage } from "../../chats/history.ts";
import { callerSeat, findSeat, type Seat } from "../../chats/membership.ts";
import { messageRecord } from "../../chats/messageRecord.ts";
import { forgetUnreachableReactions, reactionNotification, reactionStateRecord } from "../../chats/unread.ts";
import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";

const MAX_EMOJI_LENGTH = 32;

export function reactions(messenger: Messenger): void {
  const { organisation } = messenger;

  // Returns the state that it has sent, so the reply and the event agree.
  function tellReactionState(seat: Seat) {
    const state = reactionStateRecord(seat);
    tell(messenger, seat, "conversation.reaction_state.updated", state);
    return state;
  }

  messenger.route("POST /v1/conversations/:id/messages/:message/reactions", (request) => {
    const { user } = request;
    const seat = callerSeat(organisation, request);
    const message = visibleMessage(organisation, seat, request.param("message"));
    const emoji = request.body.text("emoji").trim();
    // The length counts UTF-16 units, not visible signs: a family of four joined into one emoji
    // already takes 11.
    if (!emoji || emoji.length > MAX_EMOJI_LENGTH) throw new Refusal(400, "invalid_reaction", "Такой реакции нет.");

    const others = message.reactions.filter((reaction) => reaction.user !== user || reaction.emoji !== emoji);
    // If nothing was filtered out, the caller had not reacted with this emoji. With three
    // reactions of which one matches, two are left and it is a withdrawal.
    const isNew = others.length === message.reactions.length;
    const reaction = { id: randomUUID(), messageId: message.id, emoji, user };
    message.reactions = isNew ? [...others, reaction] : others;
    announceMessage(messenger, seat.conversation, "message.updated", message);

    const author = findSeat(organisation, seat.conversation.id, message.senderId);
    // Nobody is told of their own reaction, and an author who has left the chat or cannot see the
    // message is passed over.
    if (author && author.member !== seat.member && isVisibleTo(author.member, message)) {
      if (isNew) {
        author.member.unseenReactions.push(reaction);
        author.member.lastReactionAt = Date.now();
      }
      // A withdrawal adds nothing above, so clearing the author's list is left to this call. It
      // must follow the change to message.reactions.
      forgetUnreachableReactions(author, organisation.messages);
      tellReactionState(author);
    }
    return messageRecord(organisation, seat, message);
  });

  // Of several devices that report a reaction as seen, only the first claims it and plays its animation.
  messenger.route("POST /v1/conversations/:id/reaction-notifications/seen", (request) => {
    const seat = callerSeat(organisation, request);
    const ids = request.body.texts("notification_ids");
    // Finding and removing happen without a wait in between, so a second device with the same ids
    // claims nothing.
    const claimed = seat.member.unseenReactions.filter(({ id }) => ids.includes(id));
    seat.member.unseenReactions = seat.member.unseenReactions.filter((reaction) => !claimed.includes(reaction));
    return { claimed_notifications: claimed.map(reactionNotification), state: tellReactionState(seat) };
  });
}
