import type { spaceList } from "../../../conversations/list/conversationList.ts";
import type { ConversationSummary } from "../../../records/conversation.ts";

/** In a channel a call disturbs everybody, so only those who lead it or its space begin one. */
export function mayStartInChannel(
  { group_capabilities, capabilities, role, space_id = "" }: ConversationSummary,
  { spaces, ownRoles }: ReturnType<typeof spaceList.initial>,
  userId: string,
): boolean {
  const leads = (rank: string | undefined) => rank === "owner" || rank === "admin";
  const mayManage = group_capabilities?.can_manage_settings || capabilities?.can_manage;
  const ownsSpace = spaces.some(({ id, owner_user_id }) => id === space_id && owner_user_id === userId);
  return mayManage === true || leads(role) || leads(ownRoles[space_id]) || ownsSpace;
}
