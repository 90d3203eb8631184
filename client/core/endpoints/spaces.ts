import type { ConversationSummary } from "../../records/conversation.ts";
import type {
  EmbedOrigin,
  Space,
  SpaceGroupEntry,
  SpaceRole,
  SpaceRoster,
  SpaceSnapshot,
} from "../../records/space.ts";
import { dedupedGet } from "../coalescing/InFlightReads.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { putPhoto } from "./putPhoto.ts";
import { route } from "./wire.ts";

/** A chat, or a public folder of another space. */
export type ChatLinkTarget = { conversation_id: string } | { public_space_id: string; public_space_folder_id?: string };

export function apiCreateSpace(
  token: string,
  { title, memberIds = [] }: { title: string; memberIds?: readonly string[] },
) {
  return apiRequest<SpaceSnapshot>("/v1/spaces", { method: "POST", token, body: { title, member_ids: memberIds } });
}

export function apiGetSpace(token: string, spaceId: string, signal?: AbortSignal) {
  return apiRequest<SpaceSnapshot>(route`/v1/spaces/${spaceId}`, { token, signal });
}

export function apiUpdateSpace(
  token: string,
  spaceId: string,
  { title, description, public_service_enabled }: Partial<Space>,
) {
  const body = { title, description, public_service_enabled };
  return apiRequest<SpaceSnapshot>(route`/v1/spaces/${spaceId}`, { method: "PATCH", token, body });
}

export function apiLeaveSpace(token: string, spaceId: string) {
  return apiRequest<{ space: Space }>(route`/v1/spaces/${spaceId}/leave`, { method: "POST", token });
}

export function apiDeleteSpace(token: string, spaceId: string) {
  return apiRequest(route`/v1/spaces/${spaceId}/delete`, { method: "POST", token });
}

export function apiUploadSpacePhoto(token: string, spaceId: string, file: File) {
  return putPhoto<SpaceSnapshot>(route`/v1/spaces/${spaceId}/photo`, token, file);
}

export function apiDeleteSpacePhoto(token: string, spaceId: string) {
  return apiRequest<SpaceSnapshot>(route`/v1/spaces/${spaceId}/photo`, { method: "DELETE", token });
}

export function apiListSpaceMembers(token: string, spaceId: string, signal?: AbortSignal) {
  return apiRequest<SpaceRoster>(route`/v1/spaces/${spaceId}/members`, { token, signal });
}

/** The tariff may refuse: "member_add_payment_required", "tariff_user_limit_exceeded". */
export function apiAddSpaceMembers(token: string, spaceId: string, userIds: readonly string[]) {
  const body = { user_ids: userIds };
  return apiRequest<SpaceSnapshot>(route`/v1/spaces/${spaceId}/members`, { method: "POST", token, body });
}

export function apiRemoveSpaceMember(token: string, spaceId: string, userId: string) {
  return apiRequest<SpaceSnapshot>(route`/v1/spaces/${spaceId}/members/${userId}`, { method: "DELETE", token });
}

export function apiSetSpaceMemberRole(token: string, spaceId: string, userId: string, role: SpaceRole) {
  const path = route`/v1/spaces/${spaceId}/members/${userId}`;
  return apiRequest<SpaceSnapshot>(path, { method: "PATCH", token, body: { role } });
}

export function apiListSpaceGroups(token: string, spaceId: string, signal?: AbortSignal) {
  const path = route`/v1/spaces/${spaceId}/groups`;
  return apiRequest<Pick<SpaceSnapshot, "space" | "groups" | "channels">>(path, { token, signal });
}

export function apiGetSpaceGroup(token: string, spaceId: string, conversationId: string, signal?: AbortSignal) {
  return apiRequest<SpaceGroupEntry>(route`/v1/spaces/${spaceId}/groups/${conversationId}`, { token, signal });
}

export function apiTakeSpaceGroupOwnership(token: string, spaceId: string, conversationId: string) {
  const path = route`/v1/spaces/${spaceId}/groups/${conversationId}/take-ownership`;
  return apiRequest<SpaceSnapshot>(path, { method: "POST", token });
}

export function apiBecomeSpaceGroupAdmin(token: string, spaceId: string, conversationId: string) {
  const path = route`/v1/spaces/${spaceId}/groups/${conversationId}/become-admin`;
  return apiRequest<SpaceSnapshot>(path, { method: "POST", token });
}

export function apiAddSpaceGroupMembers(
  token: string,
  spaceId: string,
  conversationId: string,
  memberIds: readonly string[],
) {
  const path = route`/v1/spaces/${spaceId}/groups/${conversationId}/members`;
  return apiRequest<SpaceSnapshot>(path, { method: "POST", token, body: { member_ids: memberIds } });
}

export function apiSetSpaceGroupMemberRole(
  token: string,
  spaceId: string,
  conversationId: string,
  userId: string,
  role: SpaceRole,
) {
  const path = route`/v1/spaces/${spaceId}/groups/${conversationId}/members/${userId}`;
  return apiRequest<SpaceSnapshot>(path, { method: "PATCH", token, body: { role } });
}

export function apiCreateChatLink(token: string, spaceId: string, target: ChatLinkTarget) {
  const path = route`/v1/spaces/${spaceId}/chat-links`;
  return apiRequest<{ conversation: ConversationSummary }>(path, { method: "POST", token, body: target });
}

export function apiDeleteChatLink(token: string, spaceId: string, linkId: string) {
  return apiRequest(route`/v1/spaces/${spaceId}/chat-links/${linkId}`, { method: "DELETE", token });
}

export function apiListEmbedOrigins(token: string, spaceId: string) {
  return apiRequest<{ origins?: EmbedOrigin[] }>(route`/v1/spaces/${spaceId}/embed-origins`, { token });
}

export function apiCreateEmbedOrigin(token: string, spaceId: string, origin: Omit<EmbedOrigin, "id">) {
  return apiRequest<EmbedOrigin>(route`/v1/spaces/${spaceId}/embed-origins`, { method: "POST", token, body: origin });
}

export function apiUpdateEmbedOrigin(token: string, spaceId: string, originId: string, change: { enabled: boolean }) {
  const path = route`/v1/spaces/${spaceId}/embed-origins/${originId}`;
  return apiRequest<EmbedOrigin>(path, { method: "PATCH", token, body: change });
}

export function apiDeleteEmbedOrigin(token: string, spaceId: string, originId: string) {
  return apiRequest(route`/v1/spaces/${spaceId}/embed-origins/${originId}`, { method: "DELETE", token });
}

export function apiListSpaces(token: string, signal?: AbortSignal) {
  return dedupedGet<{ spaces?: Space[] }>("/v1/spaces", { token, signal });
}
