import type { HistoryCursor } from "../../records/message.ts";
import type { FoundServiceSpace, FoundUser, MessageSearchHit } from "../../records/search.ts";
import { apiRequest, type ApiRequestOptions } from "../requests/apiRequest.ts";
import { formQuery } from "./wire.ts";

export interface MessageSearchOptions {
  limit?: number;
  includeDiscussions?: boolean;
  /** Searches this conversation only. */
  conversationId?: string;
  cursor?: HistoryCursor;
}

export function apiSearchMessages(token: string, text: string, options: MessageSearchOptions = {}) {
  const search = formQuery({
    q: text,
    limit: options.limit ?? 20,
    include_discussions: options.includeDiscussions || undefined,
    conversation_id: options.conversationId,
    before_id: options.cursor?.beforeId,
    before: options.cursor?.beforeCreatedAt,
  });
  return apiRequest<{ results?: MessageSearchHit[] }>(`/v1/search/messages${search}`, { token });
}

export function apiSearchUsers(
  token: string,
  text: string,
  limit = 20,
  { signal, timeoutMs = 8000 }: Pick<ApiRequestOptions, "signal" | "timeoutMs"> = {},
) {
  const path = `/v1/search/users${formQuery({ q: text, limit })}`;
  return apiRequest<{ results?: FoundUser[] }>(path, { token, signal, timeoutMs });
}

export function apiSearchSpaceMembers(token: string, text: string, limit = 6) {
  return apiRequest<{ results?: FoundUser[] }>(`/v1/search/space-members${formQuery({ q: text, limit })}`, { token });
}

export function apiSearchPublicServiceSpaces(token: string, text: string, limit = 6) {
  const path = `/v1/search/public-service-spaces${formQuery({ q: text, limit })}`;
  return apiRequest<{ results?: FoundServiceSpace[] }>(path, { token });
}
