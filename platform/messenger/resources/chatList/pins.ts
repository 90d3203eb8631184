import { randomUUID } from "node:crypto";
import type { PinState } from "../../../../client/records/conversation.ts";
import { audience, tellConversation } from "../../chats/announcements.ts";
import { conversationRecord } from "../../chats/conversationRecord.ts";
import { visibleMessage } from "../../chats/history.ts";
import { callerSeat, listedSeats, requireRight, seatIn } from "../../chats/membership.ts";
import { messageRights } from "../../chats/messageRecord.ts";
import { Refusal } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import { timeText } from "../../timeText.ts";

const SCOPES = ["all", "folder", "space", "space_folder"] as const;

/** Messages pinned in a chat, and chats pinned in a person's list. */
export function pins(messenger: Messenger): void {
  const { organisation } = messenger;

  function setMessagePinned(request: SignedRequest, pinned: boolean) {
    const seat = callerSeat(organisation, request);
    const { conversation } = seat;
    const message = visibleMessage(organisation, seat, request.param("message"));
    requireRight(messageRights(seat, message).can_pin);
    const others = conversation.pinnedMessages.filter((other) => other !== message);
    conversation.pinnedMessages = pinned ? [message, ...others] : others;
    for (const listener of audience(messenger, conversation)) tellConversation(messenger, listener);
    return conversationRecord(organisation, seat);
  }

  messenger.route("POST /v1/conversations/:id/messages/:message/pin", (request) => setMessagePinned(request, true));
  messenger.route("DELETE /v1/conversations/:id/messages/:message/pin", (request) => setMessagePinned(request, false));

  messenger.route("POST /v1/chat-pins", ({ user, body }) => {
    const seat = seatIn(organisation, body.text("conversation_id"), user.id);
    const scope_type = SCOPES.find((scope) => scope === body.text("scope_type"));
    const scope_id = body.text("scope_id");
    if (!scope_type || body.text("pin_kind") === "space_wide") {
      throw new Refusal(400, "invalid_pin", "Локальный сервер закрепляет чаты только в личном списке.");
    }
    const pin: PinState = {
      id: randomUUID(),
      pin_kind: "personal",
      scope_type,
      scope_id,
      pinned_at: timeText(Date.now()),
    };
    const elsewhere = seat.member.pins.filter((held) => held.scope_type !== scope_type || held.scope_id !== scope_id);
    seat.member.pins = [...elsewhere, pin];
    tellConversation(messenger, seat);
    return pin;
  });

  messenger.route("DELETE /v1/chat-pins/:pin", ({ user, param }) => {
    const isNamed = (pin: PinState) => pin.id === param("pin");
    const seat = listedSeats(organisation, user).find(({ member }) => member.pins.some(isNamed));
    if (!seat) throw new Refusal(404, "pin_not_found", "Чат уже откреплён.");
    seat.member.pins = seat.member.pins.filter((pin) => !isNamed(pin));
    tellConversation(messenger, seat);
  });
}
