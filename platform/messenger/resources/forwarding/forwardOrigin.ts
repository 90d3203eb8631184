import type { MessagePreview } from "../../../../client/records/message.ts";
import { messagePreview } from "../../chats/messageRecord.ts";
import type { Organisation, StoredMessage } from "../../organisation.ts";

/** A forward of a forward still names the first author. */
export function forwardOrigin(organisation: Organisation, source: StoredMessage): MessagePreview {
  const { sender_id, sender_label } = source.forwardedFrom ?? messagePreview(organisation, source);
  return { message_id: source.id, sender_id, sender_label };
}
