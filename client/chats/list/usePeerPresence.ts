import type { ConversationSummary } from "../../records/conversation.ts";
import type { PeerStatus } from "../../records/status.ts";
import { usePeerStatus } from "../../session/availability/peers/peerStatuses.ts";

/** The state of the person on the other side of a chat. AI agents have none. */
export function usePeerPresence(chat: ConversationSummary | undefined): PeerStatus | undefined {
  return usePeerStatus(chat?.type === "dm" && !chat.peer_is_virtual ? chat.peer_user_id : undefined);
}
