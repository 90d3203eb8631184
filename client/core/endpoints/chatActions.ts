import type { ConversationSummary, PinState } from "../../records/conversation.ts";
import type { ConversationActionResult, SharedContentCounts } from "../../records/conversationDetails.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { route } from "./wire.ts";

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
