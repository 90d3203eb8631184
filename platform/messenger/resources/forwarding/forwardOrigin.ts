import type { MessagePreview } from "../../../../client/records/message.ts";
import { messagePreview } from "../../chats/messageRecord.ts";
import type { Organisation, StoredMessage, User } from "../../organisation.ts";
import { isServiceChat } from "../serviceRequests/storedService.ts";

/** A forward of a forward still names the first author, and a client takes the service along, not its operator. */
export function forwardOrigin(organisation: Organisation, source: StoredMessage, user: User): MessagePreview {
  const chat = organisation.conversations.get(source.conversationId);
  if (chat && isServiceChat(chat) && chat.service.clientId === user.id && source.senderId !== user.id) {
    return { message_id: source.id, sender_label: chat.service.lineTitle };
  }
  const { sender_id, sender_label } = source.forwardedFrom ?? messagePreview(organisation, source);
  return { message_id: source.id, sender_id, sender_label };
}
