import type { ConversationSummary } from "../../records/conversation.ts";
import type { ConversationActionResult, GroupDetails } from "../../records/conversationDetails.ts";
import { laneRequest } from "../coalescing/RefreshLane.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { putPhoto } from "./putPhoto.ts";
import { route } from "./wire.ts";

export interface CreateGroupInput {
  title: string;
  memberIds?: readonly string[];
  spaceId?: string;
  spaceFolderId?: string;
  hideFromSpace?: boolean;
  spaceGroupVisibility?: string;
}

export interface CreateChannelInput extends CreateGroupInput {
  description?: string;
  commentsEnabled?: boolean;
  authorMode?: ChannelAuthorMode;
}

/** Whose name stands above a post. */
export type ChannelAuthorMode = "channel" | "sender";

export type GroupAction = "leave" | "delete_for_all" | "transfer_ownership";

export function apiGetGroup(token: string, conversationId: string, signal?: AbortSignal) {
  return laneRequest<GroupDetails>(route`/v1/conversations/${conversationId}/group`, { token, signal });
}

export function apiCreateGroup(token: string, group: CreateGroupInput) {
  return apiRequest<ConversationSummary>("/v1/conversations/group", {
    method: "POST",
    token,
    body: groupFields(group),
  });
}

export function apiUpdateGroup(
  token: string,
  conversationId: string,
  change: { title?: string; callsEnabled?: boolean },
) {
  return apiRequest<GroupDetails>(route`/v1/conversations/${conversationId}/group`, {
    method: "PATCH",
    token,
    body: { title: change.title, calls_enabled: change.callsEnabled },
  });
}

export function apiUploadGroupPhoto(token: string, conversationId: string, file: File) {
  return putPhoto<GroupDetails>(route`/v1/conversations/${conversationId}/photo`, token, file);
}

export function apiAddGroupMembers(token: string, conversationId: string, memberIds: readonly string[]) {
  const path = route`/v1/conversations/${conversationId}/members`;
  return apiRequest<GroupDetails>(path, { method: "POST", token, body: { member_ids: memberIds } });
}

export function apiRemoveGroupMember(token: string, conversationId: string, userId: string) {
  const path = route`/v1/conversations/${conversationId}/members/${userId}`;
  return apiRequest<GroupDetails>(path, { method: "DELETE", token });
}

export function apiSetGroupMemberRole(token: string, conversationId: string, userId: string, role: "admin" | "member") {
  const path = route`/v1/conversations/${conversationId}/members/${userId}`;
  return apiRequest<GroupDetails>(path, { method: "PATCH", token, body: { role } });
}

/** A transfer names the owner that the caller saw. The empty text says "nobody", and is sent as such. */
export function apiRunGroupAction(
  token: string,
  conversationId: string,
  action: GroupAction,
  targetUserId?: string,
  expectedOwnerUserId?: string,
) {
  return apiRequest<ConversationActionResult>(route`/v1/conversations/${conversationId}/group-actions`, {
    method: "POST",
    token,
    body: { action, expected_owner_user_id: expectedOwnerUserId, target_user_id: targetUserId || undefined },
  });
}

export function apiCreateChannel(token: string, channel: CreateChannelInput) {
  return apiRequest<ConversationSummary>("/v1/conversations/channel", {
    method: "POST",
    token,
    body: {
      ...groupFields(channel),
      description: channel.description,
      comments_enabled: channel.commentsEnabled,
      author_mode: channel.authorMode,
    },
  });
}

export function apiUpdateChannelSettings(
  token: string,
  conversationId: string,
  settings: { revision: number; comments_enabled?: boolean; author_mode?: ChannelAuthorMode },
) {
  const path = route`/v1/conversations/${conversationId}/channel`;
  return apiRequest<{ conversation: ConversationSummary }>(path, { method: "PATCH", token, body: settings });
}

/** @public The comments of a group, which has no page for them. */
export function apiUpdateCommentsSettings(
  token: string,
  conversationId: string,
  settings: { revision: number; comments_enabled: boolean },
) {
  const path = route`/v1/conversations/${conversationId}/comments`;
  return apiRequest<{ conversation: ConversationSummary }>(path, { method: "PATCH", token, body: settings });
}

/** Cannot be undone. */
export function apiConvertGroupToChannel(token: string, conversationId: string) {
  const path = route`/v1/conversations/${conversationId}/channel/convert`;
  return apiRequest<{ conversation: ConversationSummary }>(path, { method: "POST", token });
}

function groupFields(group: CreateGroupInput) {
  return {
    title: group.title,
    member_ids: group.memberIds,
    space_id: group.spaceId,
    space_folder_id: group.spaceFolderId,
    hide_from_space: group.hideFromSpace,
    space_group_visibility: group.spaceGroupVisibility,
  };
}
