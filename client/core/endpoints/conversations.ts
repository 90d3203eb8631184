import type { ConversationSummary, MemberPage, PinState } from "../../records/conversation.ts";
import type { ConversationActionResult, SharedContentCounts } from "../../records/conversationDetails.ts";
import { dedupedGet } from "../coalescing/InFlightReads.ts";
import { laneRequest } from "../coalescing/RefreshLane.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { formQuery, NO_CACHE, query, route } from "./wire.ts";

export function apiListConversations(
  token: string,
  { includeThreads, fresh, signal }: { includeThreads?: boolean; fresh?: boolean; signal?: AbortSignal } = {},
) {
  const path = `/v1/conversations${query({ include_threads: includeThreads || undefined })}`;
  return laneRequest<{ conversations?: ConversationSummary[] }>(path, {
    token,
    headers: fresh ? NO_CACHE : undefined,
    signal,
  });
}

/** Creates the chat when there is none. */
export function apiOpenDirectChat(token: string, peerUserId: string) {
  const body = { peer_user_id: peerUserId };
  return apiRequest<ConversationSummary>("/v1/conversations/dm", { method: "POST", token, body });
}

export function apiEnsureSavedMessages(token: string) {
  return apiRequest<ConversationSummary>("/v1/conversations/saved", { method: "PUT", token });
}

export function apiListPublicChannels(token: string, signal?: AbortSignal) {
  return dedupedGet<{ channels?: ConversationSummary[] }>("/v1/channels/public", { token, signal });
}

export function apiListConversationMembers(
  token: string,
  conversationId: string,
  options: { limit?: number; query?: string; cursor?: string; controllerKey?: string } = {},
) {
  const search = formQuery({
    limit: options.limit ?? 50,
    q: options.query?.trim(),
    cursor: options.cursor?.trim(),
    controller_key: options.controllerKey?.trim(),
  });
  return apiRequest<MemberPage>(route`/v1/conversations/${conversationId}/members` + search, { token });
}

export interface ChatPinRequest extends Pick<PinState, "scope_type" | "scope_id" | "pin_kind"> {
  conversation_id?: string;
  space_link_id?: string;
}

/** Removes the chat for this user. The mode "block" also blocks the peer of a direct chat. */
export function apiDeleteChat(
  token: string,
  conversationId: string,
  { mode, deleteHistoryForMe }: { mode: string; deleteHistoryForMe?: boolean },
) {
  return apiRequest<ConversationActionResult>(route`/v1/conversations/${conversationId}/delete-chat`, {
    method: "POST",
    token,
    body: { mode, delete_history_for_me: deleteHistoryForMe },
  });
}

/** For this user only. */
export function apiClearConversationHistory(token: string, conversationId: string) {
  return apiRequest(route`/v1/conversations/${conversationId}/clear`, { method: "POST", token });
}

export function apiMuteConversation(token: string, conversationId: string, muted: boolean) {
  const path = route`/v1/conversations/${conversationId}/mute`;
  return apiRequest<ConversationSummary>(path, { method: "PUT", token, body: { muted } });
}

export function apiPinChat(token: string, pin: ChatPinRequest) {
  return apiRequest("/v1/chat-pins", { method: "POST", token, body: pin });
}

export function apiUnpinChat(token: string, pinId: string) {
  return apiRequest(route`/v1/chat-pins/${pinId}`, { method: "DELETE", token });
}

export function apiGetSharedContentCounts(token: string, conversationId: string, signal?: AbortSignal) {
  const path = route`/v1/conversations/${conversationId}/shared-content-counts`;
  return apiRequest<SharedContentCounts>(path, { token, signal });
}
