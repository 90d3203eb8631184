import type { ConversationSummary } from "../../records/conversation.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { canSendInConversation } from "../display/conversationTexts.ts";
import { openConversation } from "../history/openConversation.ts";
import { conversationList } from "../list/conversationList.ts";

/** Any other chat in which the user may write: elsewhere there is no composer to send or cancel the forward. */
export function isForwardTarget(chat: ConversationSummary, openId: string): boolean {
  return (chat.open_conversation_id || chat.id) !== openId && canSendInConversation(chat);
}

export function hasForwardTargets(app: AppRuntime): boolean {
  const openId = app.slice(openConversation).get().activeConversationId;
  const { conversations } = app.slice(conversationList).get();
  return conversations.some((chat) => isForwardTarget(chat, openId));
}
