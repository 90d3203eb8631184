import type { ClientServiceRequest, ServiceChatUpdate } from "../../records/clientService.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { route } from "./wire.ts";

/** A ticket in an outside tracker. */
export interface ExternalCase {
  provider: string;
  external_case_id: string;
  key: string;
  url?: string;
}

export function apiMoveConversationToQueue(token: string, conversationId: string, queueFolderId: string) {
  return postToChat(token, conversationId, "/queue", { space_folder_id: queueFolderId });
}

export function apiReopenServiceConversation(token: string, conversationId: string) {
  return postToChat(token, conversationId, "/reopen", {});
}

export function apiResolveServiceConversation(token: string, conversationId: string) {
  return postToChat(token, conversationId, "/resolve");
}

export function apiAcceptResponsibility(token: string, conversationId: string) {
  return postToChat(token, conversationId, "/responsibility/accept");
}

export function apiClearResponsibility(token: string, conversationId: string) {
  return postToChat(token, conversationId, "/responsibility/clear");
}

export function apiListServiceRequests(token: string, conversationId: string) {
  const path = `${chatPath(conversationId)}/requests`;
  return apiRequest<ServiceChatUpdate & { requests?: ClientServiceRequest[] }>(path, { token });
}

export function apiCreateServiceRequest(token: string, conversationId: string, request: { title: string }) {
  return postToChat(token, conversationId, "/requests", request);
}

export function apiResolveServiceRequest(token: string, conversationId: string, requestId: string) {
  return postToChat(token, conversationId, route`/requests/${requestId}/resolve`);
}

export function apiLinkExternalCase(token: string, conversationId: string, requestId: string, linked: ExternalCase) {
  return postToChat(token, conversationId, route`/requests/${requestId}/external-case`, linked);
}

export function apiUnlinkExternalCase(token: string, conversationId: string, requestId: string) {
  const path = chatPath(conversationId) + route`/requests/${requestId}/external-case`;
  return apiRequest<ServiceChatUpdate>(path, { method: "DELETE", token });
}

function postToChat(token: string, conversationId: string, suffix: string, body?: object) {
  return apiRequest<ServiceChatUpdate>(chatPath(conversationId) + suffix, { method: "POST", token, body });
}

function chatPath(conversationId: string): string {
  return route`/v1/client-service/conversations/${conversationId}`;
}
