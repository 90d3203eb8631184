import { isExternalServiceChat } from "../../conversations/display/serviceChats.ts";
import { userFactsOf } from "../../conversations/display/userFacts.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { findConversation } from "../../conversations/list/conversationList.ts";
import type { ClientServiceRequest } from "../../records/clientService.ts";
import type { ConversationSummary, ServiceState } from "../../records/conversation.ts";
import { keepIfSame } from "../../records/sameRecord.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";

type Requests = readonly ClientServiceRequest[];

export const serviceRequests = defineSlice("serviceRequests", "account", () => ({
  /** In the server's order. Absent until they are known; those of a chat stay for its next opening. */
  requestsByChat: {} as Readonly<Partial<Record<string, Requests>>>,
  isPanelHidden: false,
}));

export const serviceActions = defineResource("serviceActions", "account", () => ({
  /** Of what the user has done in service chats: an answer that was asked for before knows nothing of it. */
  count: 0,
}));

/** The open chat, if the user works on it. The client's side of such a chat has no requests. */
export function openServiceChat(app: AppRuntime): ConversationSummary | undefined {
  return workedChat(app, app.slice(openConversation).get().activeConversationId);
}

export function workedChat(app: AppRuntime, chatId: string): ConversationSummary | undefined {
  const chat = findConversation(app, chatId);
  return chat?.service_state && !isExternalServiceChat(chat, userFactsOf(app)) ? chat : undefined;
}

export function storeRequests(app: AppRuntime, chatId: string, change: (held: Requests) => Requests): void {
  const { requestsByChat: held } = app.slice(serviceRequests).get();
  const requests = keepIfSame(held[chatId], change(held[chatId] ?? []));
  if (requests !== held[chatId]) app.slice(serviceRequests).set({ requestsByChat: { ...held, [chatId]: requests } });
}

/** The chat's folder follows from its state, so nothing else has to move. */
export function applyServiceState(app: AppRuntime, chatId: string, state: ServiceState | undefined): void {
  if (!state) return;
  const service_state = { ...state, conversation_id: chatId };
  app.do.conversations.updateConversationAndLinks(chatId, (chat) => ({ ...chat, service_state }));
}
