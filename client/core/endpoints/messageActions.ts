/*
 * Carries out a user's actions on messages that already exist: deleting, hiding, reacting,
 * pinning, listing readers and retrying a transcription. Calls that answer with a Message pass it
 * through soundMessage before the caller gets it; the others hand on the reply of apiRequest.
 * Pinning and unpinning answer with a conversation summary, not with the message.
 */
import type { ConversationSummary } from "../../records/conversation.ts";
import type { Message } from "../../records/message.ts";
import type { MessageReadersPage } from "../../records/messageReaders.ts";
import { soundMessage } from "../../records/soundRecords.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { formQuery, messagePath, route } from "./wire.ts";

export function apiDeleteMessageForAll(token: string, conversationId: string, messageId: string) {
  const path = `${messagePath(conversationId, messageId)}?scope=all`;
  // Deletion answers with a Message rather than with nothing, so its reply takes the same way
  // through soundMessage as that of a reaction.
  return apiRequest<Message>(path, { method: "DELETE", token }).then(soundMessage);
}

/** Hides them for this user only. */
export function apiHideMessages(token: string, conversationId: string, messageIds: readonly string[]) {
  return apiRequest<{ message_ids?: string[]; conversation?: ConversationSummary }>(
    route`/v1/conversations/${conversationId}/messages/hide`,
    { method: "POST", token, body: { message_ids: messageIds } },
  );
}

/** Adds the user's reaction, or takes it back when it is there. */
export function apiToggleReaction(token: string, conversationId: string, messageId: string, emoji: string) {
  // The same POST adds and removes, so a second identical call undoes the first and a blind repeat
  // changes the outcome.
  const path = `${messagePath(conversationId, messageId)}/reactions`;
  return apiRequest<Message>(path, { method: "POST", token, body: { emoji } }).then(soundMessage);
}

export function apiListMessageReaders(
  token: string,
  conversationId: string,
  messageId: string,
  { limit = 50, cursor }: { limit?: number; cursor?: string } = {},
) {
  // Without options this asks for up to 50 readers from the start; a later page needs a cursor.
  const path = `${messagePath(conversationId, messageId)}/readers${formQuery({ limit, cursor })}`;
  return apiRequest<MessageReadersPage>(path, { token });
}

export function apiPinMessage(token: string, conversationId: string, messageId: string) {
  return apiRequest<ConversationSummary>(`${messagePath(conversationId, messageId)}/pin`, { method: "POST", token });
}

/**
 * Shares its path with pinning; only the HTTP method tells the two apart.
 */
export function apiUnpinMessage(token: string, conversationId: string, messageId: string) {
  return apiRequest<ConversationSummary>(`${messagePath(conversationId, messageId)}/pin`, { method: "DELETE", token });
}

export function apiRetryVoiceTranscription(token: string, conversationId: string, messageId: string) {
  return apiRequest(`${messagePath(conversationId, messageId)}/transcription/retry`, { method: "POST", token });
}
