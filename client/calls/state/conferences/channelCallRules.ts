import type { ConversationSummary } from "../../../records/conversation.ts";
import type { Space } from "../../../records/space.ts";

/** In a channel a call disturbs everybody, so only those who lead it begin one. */
export function mayStartInChannel(chat: ConversationSummary, space: Space | undefined, userId: string): boolean {
  const { group_capabilities, capabilities, role } = chat;
  const leads = (rank: string | undefined) => rank === "owner" || rank === "admin";
  const mayManage = group_capabilities?.can_manage_settings || capabilities?.can_manage;
  return mayManage === true || leads(role) || (space !== undefined && space.owner_user_id === userId);
}
