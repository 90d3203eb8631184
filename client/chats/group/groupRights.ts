import type { ConversationSummary, GroupMember } from "../../records/conversation.ts";

export interface GroupRights {
  readonly manageSettings: boolean;
  readonly manageMembers: boolean;
  readonly manageAdmins: boolean;
  readonly transferOwnership: boolean;
  readonly deleteForAll: boolean;
  readonly leave: boolean;
}

/** What the server leaves unsaid follows from the wider right, and at last from the role. */
export function groupRights({ group_capabilities: can = {}, capabilities, role }: ConversationSummary): GroupRights {
  const manageSettings = can.can_manage_settings ?? capabilities?.can_manage ?? (role === "owner" || role === "admin");
  return {
    manageSettings,
    manageMembers: can.can_manage_members ?? manageSettings,
    manageAdmins: can.can_manage_admins ?? manageSettings,
    transferOwnership: Boolean(can.can_transfer_ownership),
    deleteForAll: Boolean(can.can_delete_for_all),
    leave: Boolean(can.can_leave),
  };
}

/** The way from a group's page into its chat: empty for one who only manages the group and may not join. */
export function entranceLabel({ management_only, group_capabilities }: ConversationSummary): string {
  if (!management_only) return "В чат";
  return group_capabilities?.can_self_join ? "Присоединиться к чату" : "";
}

/** Every member of its space belongs to it. */
export function isPublicSpaceGroup(chat: ConversationSummary): boolean {
  return Boolean(chat.space_id) && chat.space_group_visibility === "public";
}

export function rightsOverMember(chat: ConversationSummary, member: GroupMember, userId: string) {
  const rights = groupRights(chat);
  const isSubject = member.role !== "owner" && member.user_id !== userId;
  const isRemovable = isPublicSpaceGroup(chat)
    ? (rights.manageSettings || rights.deleteForAll) && Boolean(member.is_virtual || member.is_external)
    : rights.manageSettings;
  return {
    changeRole: isSubject && rights.manageAdmins && (member.role === "admin" || !member.is_external),
    remove: isSubject && isRemovable,
  };
}
