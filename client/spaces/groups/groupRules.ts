import type { GroupMember } from "../../records/conversation.ts";
import type { SpaceGroupEntry, SpaceMember, SpaceRole, SpaceSnapshot } from "../../records/space.ts";
import { personName } from "../../records/user.ts";
import { isLeader, spaceMemberName } from "../members/memberRules.ts";
import { groupEntries } from "../snapshotMerge.ts";

const { compare } = new Intl.Collator("ru");

export function groupTitle({ conversation }: SpaceGroupEntry): string {
  return conversation.title || "Группа";
}

/** Groups and channels as one list, by title. A discussion and the chat of a client are no groups of the space. */
export function orderedGroups(snapshot: SpaceSnapshot | null): SpaceGroupEntry[] {
  return (snapshot ? groupEntries(snapshot) : [])
    .filter(({ conversation: chat }) => chat.space_id === snapshot?.space.id && !chat.discussion && !chat.service_state)
    .sort((a, b) => compare(groupTitle(a), groupTitle(b)));
}

export function findGroupEntry(snapshot: SpaceSnapshot | null, id: string): SpaceGroupEntry | undefined {
  return (snapshot ? groupEntries(snapshot) : []).find(({ conversation }) => conversation.id === id);
}

export function groupKind({ conversation }: SpaceGroupEntry): string {
  return conversation.space_group_visibility === "public" ? "Публичная" : "Стандартная";
}

export function groupWords(entry: SpaceGroupEntry) {
  return [entry.conversation.title, groupKind(entry), entry.conversation.has_external_members && "внешние участники"];
}

export function groupSize({ member_count = 0, members = [] }: SpaceGroupEntry): number {
  return Math.max(member_count, members.length);
}

export function groupMemberName(member: GroupMember): string {
  return personName(member) || member.user_id;
}

export function groupOwnerName(
  { conversation, members }: SpaceGroupEntry,
  roster: ReadonlyMap<string, SpaceMember>,
): string {
  const inGroup = members?.find(({ user_id }) => user_id === conversation.owner_user_id);
  const inSpace = roster.get(conversation.owner_user_id ?? "");
  return personName(inGroup) || (inSpace && spaceMemberName(inSpace)) || inGroup?.user_id || "Не назначен";
}

export function rightsOverGroup(
  { conversation: chat, members }: SpaceGroupEntry,
  { userId, role }: { userId: string; role: SpaceRole },
) {
  const can = chat.group_capabilities ?? {};
  const isExternal = members?.some(({ user_id, is_external }) => user_id === userId && is_external);
  return {
    takeOwnership: role === "owner" && Boolean(chat.role) && chat.owner_user_id !== userId && !isExternal,
    join: Boolean(can.can_self_join),
    manageMembers: can.can_manage_members ?? isLeader(role),
    deleteForAll: Boolean(can.can_delete_for_all),
  };
}
