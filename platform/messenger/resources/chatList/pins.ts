import { audience, tellConversation } from "../../chats/announcements.ts";
import { conversationRecord } from "../../chats/conversationRecord.ts";
import { visibleMessage } from "../../chats/history.ts";
import { callerSeat, requireRight } from "../../chats/membership.ts";
import { messageRights } from "../../chats/messageRecord.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";

/** Messages pinned in a chat. */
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
}
