import type { Space, SpaceGroupEntry, SpaceRoster, SpaceSnapshot } from "../../../../client/records/space.ts";
import { photoAddress } from "../../accounts/photos.ts";
import { personRecord, userById } from "../../accounts/users.ts";
import { channelBlock, conversationRecord } from "../../chats/conversationRecord.ts";
import { channelSettingsOf, isGroup } from "../../chats/membership.ts";
import type { Conversation, Organisation, StoredSpace, User } from "../../organisation.ts";
import { timeText } from "../../timeText.ts";
import { memberRecord } from "../groups/groupRules.ts";
import { isSpaceManager } from "./spaceRules.ts";

export function spaceRecord(space: StoredSpace): Space {
  return {
    id: space.id,
    title: space.title,
    description: space.description,
    avatar_url: photoAddress("spaces", space),
    avatar_version: space.photoVersion,
    owner_user_id: space.ownerId,
    public_service_enabled: Boolean(space.publicServiceEnabled),
    billing_status: space.suspended ? "suspended" : "active",
    created_at: timeText(space.createdAt),
    updated_at: timeText(space.createdAt),
  };
}

export function rosterRecord(organisation: Organisation, space: StoredSpace, reader: User): SpaceRoster {
  const joined_at = timeText(space.createdAt);
  return {
    space: spaceRecord(space),
    current_user_role: space.roles.get(reader.id),
    members: [...space.roles].map(([id, role]) => ({
      user_id: id,
      role,
      joined_at,
      user: personRecord(userById(organisation, id)),
    })),
  };
}

/** A deleted group has no members left. */
export function spaceGroups({ conversations }: Organisation, space: StoredSpace): Conversation[] {
  return [...conversations.values()].filter(
    (chat) => chat.spaceId === space.id && isGroup(chat) && !chat.discussion && !chat.service && chat.members.size > 0,
  );
}

/** A manager sees every group of the space, anyone else their own. The lists come without members. */
export function groupListsRecord(organisation: Organisation, space: StoredSpace, reader: User) {
  const entries = spaceGroups(organisation, space)
    .filter(({ members }) => members.has(reader.id) || isSpaceManager(space, reader.id))
    .map((group) => groupEntry(organisation, space, group, reader));
  return {
    space: spaceRecord(space),
    groups: entries.filter(({ conversation }) => conversation.type === "group"),
    channels: entries.filter(({ conversation }) => conversation.type === "channel"),
  };
}

export function snapshotRecord(organisation: Organisation, space: StoredSpace, reader: User): SpaceSnapshot {
  return {
    ...rosterRecord(organisation, space, reader),
    ...groupListsRecord(organisation, space, reader),
    capabilities: { can_create_space_folder: true },
  };
}

export function groupWithMembers(organisation: Organisation, space: StoredSpace, group: Conversation, reader: User) {
  return {
    ...groupEntry(organisation, space, group, reader),
    members: [...group.members.values()].map((member) => memberRecord(organisation, group, member)),
  };
}

/** A group that the user manages through its space without being in the chat. */
export function managedGroup(organisation: Organisation, conversationId: string, { id: userId }: User) {
  const space = organisation.spaces.get(organisation.conversations.get(conversationId)?.spaceId ?? "");
  if (!space || !isSpaceManager(space, userId)) return undefined;
  const group = spaceGroups(organisation, space).find(({ id }) => id === conversationId);
  return group && !group.members.has(userId) ? { space, group } : undefined;
}

export function managedGroupRecord(organisation: Organisation, conversationId: string, reader: User) {
  const managed = managedGroup(organisation, conversationId, reader);
  return managed && groupWithMembers(organisation, managed.space, managed.group, reader);
}

/** A manager who is not in the chat learns nothing of what is said in it. */
function groupEntry(
  organisation: Organisation,
  space: StoredSpace,
  group: Conversation,
  reader: User,
): SpaceGroupEntry {
  const member = group.members.get(reader.id);
  const member_count = group.members.size;
  if (member) return { conversation: conversationRecord(organisation, { conversation: group, member }), member_count };
  return {
    member_count,
    conversation: {
      id: group.id,
      type: group.type,
      title: group.title,
      status: "active",
      management_only: true,
      member_count,
      owner_user_id: group.members.values().find(({ role }) => role === "owner")?.user.id,
      avatar_url: photoAddress("conversations", group),
      avatar_version: group.photoVersion,
      space_id: space.id,
      space_title: space.title,
      space_avatar_url: photoAddress("spaces", space),
      space_avatar_version: space.photoVersion,
      space_group_visibility: group.isPublic ? "public" : "private",
      group_capabilities: {
        can_self_join: true,
        can_manage_members: true,
        can_manage_settings: false,
        can_manage_admins: false,
        can_transfer_ownership: false,
        can_delete_for_all: false,
        can_leave: false,
      },
      ...(group.type === "channel" && {
        channel: channelBlock(channelSettingsOf(group)),
        capabilities: { can_manage: true },
      }),
    },
  };
}
