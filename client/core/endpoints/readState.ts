/*
 * Tells the server what the user has seen in a conversation, be it messages, mentions or reaction
 * notifications, and can mark a conversation as unread again. Each function makes one POST and
 * hands back the reply, which carries conversation or read state for the caller to take over.
 */
import type {
  ConversationReactionState,
  ConversationReadState,
  ConversationSummary,
} from "../../records/conversation.ts";
import { isConfirmedMessageId, type ReactionNotification } from "../../records/message.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { ApiRequestError } from "../requests/ApiRequestError.ts";
import { route } from "./wire.ts";

/** Without a message, everything counts as read. */
export async function apiMarkConversationRead(
  token: string,
  conversationId: string,
  {
    lastVisibleMessageId,
    clearManualUnread = false,
  }: { lastVisibleMessageId?: string; clearManualUnread?: boolean } = {},
) {
  // Refuses an unconfirmed id before any request is made. The error is an ApiRequestError with
  // status 400, so callers can handle it like a refusal by the server; an undefined id skips the
  // check.
  if (lastVisibleMessageId !== undefined && !isConfirmedMessageId(lastVisibleMessageId)) {
    throw new ApiRequestError(400, "invalid_read_message_id", "Read anchor must identify a confirmed message");
  }
  return apiRequest<ConversationReadState>(route`/v1/conversations/${conversationId}/read`, {
    method: "POST",
    token,
    body: { last_visible_message_id: lastVisibleMessageId, clear_manual_unread: clearManualUnread },
  });
}

export function apiMarkConversationUnread(
  token: string,
  conversationId: string,
  { messageId }: { messageId?: string } = {},
) {
  // With a missing or empty messageId no body is sent, and the request names only the
  // conversation.
  return apiRequest<ConversationSummary>(route`/v1/conversations/${conversationId}/unread`, {
    method: "POST",
    token,
    body: messageId ? { message_id: messageId } : undefined,
  });
}

export function apiMarkMentionsRead(token: string, conversationId: string, messageIds: readonly string[]) {
  return apiRequest<{ conversation?: ConversationSummary; message_ids?: string[]; read_at?: string }>(
    route`/v1/conversations/${conversationId}/mentions/read`,
    { method: "POST", token, body: { message_ids: messageIds } },
  );
}

/** At most 100 at a time. The reply names those that no other device has shown yet. */
export function apiMarkReactionNotificationsSeen(
  token: string,
  conversationId: string,
  notificationIds: readonly string[],
) {
  // The list goes out as it is, so a caller with 250 ids has to make three calls.
  return apiRequest<{ claimed_notifications?: ReactionNotification[]; state?: ConversationReactionState }>(
    route`/v1/conversations/${conversationId}/reaction-notifications/seen`,
    { method: "POST", token, body: { notification_ids: notificationIds } },
  );
}
