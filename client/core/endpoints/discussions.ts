import type { ConversationDiscussion, ConversationSummary } from "../../records/conversation.ts";
import type { Message } from "../../records/message.ts";
import { soundMessages } from "../../records/soundRecords.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { messagePath, route } from "./wire.ts";

/** A comment thread, and the post that it hangs on. */
export interface DiscussionContext {
  conversation: ConversationSummary;
  source?: ConversationDiscussion;
  post?: Message;
}

export function apiGetOrCreateDiscussion(
  token: string,
  conversationId: string,
  messageId: string,
  create = false,
  body?: { title?: string; client_request_id?: string },
) {
  const path = `${messagePath(conversationId, messageId)}/discussion`;
  return apiRequest<DiscussionContext>(path, create ? { method: "POST", token, body } : { token });
}

/** Answers 409 when the title is no longer the one of this revision. */
export function apiRenameDiscussion(token: string, conversationId: string, title: string, revision: number) {
  const path = route`/v1/conversations/${conversationId}/discussion`;
  return apiRequest<DiscussionContext>(path, { method: "PATCH", token, body: { title, revision } });
}

/** The posts under which these messages could become comments. */
export function apiListDiscussionMoveTargets(token: string, conversationId: string, messageIds: readonly string[]) {
  const path = route`/v1/conversations/${conversationId}/messages/discussion-move-targets`;
  return apiRequest<Message[]>(path, { method: "POST", token, body: { message_ids: messageIds } }).then(soundMessages);
}

export function apiMoveMessagesToDiscussion(
  token: string,
  conversationId: string,
  messageIds: readonly string[],
  sourceMessageId: string,
  clientRequestId: string,
) {
  return apiRequest(route`/v1/conversations/${conversationId}/messages/move-to-discussion`, {
    method: "POST",
    token,
    body: { message_ids: messageIds, source_message_id: sourceMessageId, client_request_id: clientRequestId },
  });
}

/** At most 100 at a time. */
export function apiRecordPostViews(token: string, conversationId: string, messageIds: readonly string[]) {
  return apiRequest<{ view_counts?: Record<string, number> }>(
    route`/v1/conversations/${conversationId}/message-views`,
    {
      method: "POST",
      token,
      body: { message_ids: messageIds },
    },
  );
}
