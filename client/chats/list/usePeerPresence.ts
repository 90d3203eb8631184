import type { ConversationSummary } from "../../records/conversation.ts";

/** The one place where a row learns the state of the person on the other side. */
export function usePeerPresence(chat: ConversationSummary): ConversationSummary["peer_status"] {
  return chat.type === "dm" ? chat.peer_status : undefined;
}
