import type { SpaceFolder, SpaceFolderVisibility } from "../../records/folder.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { newClientRequestId } from "../requests/clientRequestId.ts";
import { NO_CACHE, query, route } from "./wire.ts";

export interface SpaceFolderSettings {
  title?: string;
  visibility?: SpaceFolderVisibility;
  member_ids?: readonly string[];
}

/** With a scope, the list holds the folders that the user manages instead of those that the user sees. */
export function apiListSpaceFolders(
  token: string,
  spaceId: string,
  { scope, fresh, signal }: { scope?: string; fresh?: boolean; signal?: AbortSignal } = {},
) {
  const path = route`/v1/spaces/${spaceId}/folders` + query({ scope: scope ? "manageable" : undefined });
  return apiRequest<{ folders?: SpaceFolder[] }>(path, { token, headers: fresh ? NO_CACHE : undefined, signal });
}

/** A caller that may try again brings its own request id. */
export function apiCreateSpaceFolder(
  token: string,
  spaceId: string,
  folder: SpaceFolderSettings & { title: string; client_request_id?: string },
) {
  const body = { ...folder, client_request_id: folder.client_request_id || newClientRequestId() };
  return apiRequest<SpaceFolder>(route`/v1/spaces/${spaceId}/folders`, { method: "POST", token, body });
}

export function apiUpdateSpaceFolder(token: string, spaceId: string, folderId: string, change: SpaceFolderSettings) {
  return apiRequest<SpaceFolder>(folderPath(spaceId, folderId), { method: "PATCH", token, body: change });
}

export function apiUpdateSpaceFolderUserSettings(
  token: string,
  spaceId: string,
  folderId: string,
  settings: { hidden_from_all_chats: boolean },
) {
  const path = `${folderPath(spaceId, folderId)}/user-settings`;
  return apiRequest<SpaceFolder>(path, { method: "PATCH", token, body: settings });
}

export function apiDeleteSpaceFolder(token: string, spaceId: string, folderId: string) {
  return apiRequest(folderPath(spaceId, folderId), { method: "DELETE", token });
}

export function apiAddSpaceFolderItem(
  token: string,
  spaceId: string,
  folderId: string,
  { conversationId, spaceLinkId }: { conversationId?: string; spaceLinkId?: string },
  { hideFromSpace }: { hideFromSpace?: boolean } = {},
) {
  const body = { conversation_id: conversationId, space_link_id: spaceLinkId, hide_from_space: hideFromSpace === true };
  return apiRequest<SpaceFolder>(`${folderPath(spaceId, folderId)}/items`, { method: "POST", token, body });
}

export function apiRemoveSpaceFolderItem(token: string, spaceId: string, folderId: string, conversationId: string) {
  const path = folderPath(spaceId, folderId) + route`/items/${conversationId}`;
  return apiRequest<SpaceFolder>(path, { method: "DELETE", token });
}

export function apiRemoveSpaceFolderLinkItem(token: string, spaceId: string, folderId: string, linkId: string) {
  const path = folderPath(spaceId, folderId) + route`/link-items/${linkId}`;
  return apiRequest<SpaceFolder>(path, { method: "DELETE", token });
}

export function apiLinkAgentToSpaceFolder(token: string, spaceId: string, folderId: string, agentId: string) {
  const body = { virtual_user_id: agentId };
  return apiRequest<SpaceFolder>(`${folderPath(spaceId, folderId)}/agent-links`, { method: "POST", token, body });
}

/** Chats that people already have with the agent stay. */
export function apiUnlinkAgentFromSpaceFolder(token: string, spaceId: string, folderId: string, agentId: string) {
  const path = folderPath(spaceId, folderId) + route`/agent-links/${agentId}`;
  return apiRequest<SpaceFolder>(path, { method: "DELETE", token });
}

function folderPath(spaceId: string, folderId: string): string {
  return route`/v1/spaces/${spaceId}/folders/${folderId}`;
}
