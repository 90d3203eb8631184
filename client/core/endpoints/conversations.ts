import type { ConversationSummary } from "../../records/conversation.ts";
import { laneRequest } from "../coalescing/RefreshLane.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { NO_CACHE, query } from "./wire.ts";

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
