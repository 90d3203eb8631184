import type { PersonalFolder } from "../../records/folder.ts";
import { dedupedGet } from "../coalescing/InFlightReads.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { route } from "./wire.ts";

export function apiCreateFolder(token: string, { title }: { title: string }) {
  return apiRequest<PersonalFolder>("/v1/folders", { method: "POST", token, body: { title } });
}

export function apiRenameFolder(token: string, folderId: string, { title }: { title: string }) {
  return apiRequest<PersonalFolder>(route`/v1/folders/${folderId}`, { method: "PATCH", token, body: { title } });
}

export function apiDeleteFolder(token: string, folderId: string) {
  return apiRequest(route`/v1/folders/${folderId}`, { method: "DELETE", token });
}

export function apiAddFolderItem(token: string, folderId: string, conversationId: string) {
  const body = { conversation_id: conversationId };
  return apiRequest<PersonalFolder>(route`/v1/folders/${folderId}/items`, { method: "POST", token, body });
}

export function apiRemoveFolderItem(token: string, folderId: string, conversationId: string) {
  return apiRequest<PersonalFolder>(route`/v1/folders/${folderId}/items/${conversationId}`, {
    method: "DELETE",
    token,
  });
}

export function apiListFolders(token: string, signal?: AbortSignal) {
  return dedupedGet<{ folders?: PersonalFolder[] }>("/v1/folders", { token, signal });
}
