import type { ConversationSummary } from "../../records/conversation.ts";

/** Posts are written in channels and in the groups of a space. */
export function canPublishInConversation(chat: ConversationSummary | null | undefined): boolean {
  if (chat?.type !== "channel" && !(chat?.type === "group" && chat.space_id)) return false;
  return chat.capabilities?.can_send ?? chat.type === "group";
}
