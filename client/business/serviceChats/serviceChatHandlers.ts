/*
 * Carries out the operator's actions on a service chat. Nearly all the work is in act, which
 * checks that the action may start, sends it, and puts the answered ticket and service state into
 * the slices that the panel reads. The handlers differ in the endpoint, the error text and where
 * an answered ticket goes in the list. They share one flag, so a single action runs at a time
 * across all chats, and a caller has to await one before it starts the next.
 */
import {
  apiAcceptResponsibility,
  apiClearResponsibility,
  apiCreateServiceRequest,
  apiLinkExternalCase,
  apiMoveConversationToQueue,
  apiReopenServiceConversation,
  apiResolveServiceConversation,
  apiResolveServiceRequest,
  apiUnlinkExternalCase,
  type ExternalCase,
} from "../../core/endpoints/serviceChats.ts";
import type { ClientServiceRequest, ServiceChatUpdate } from "../../records/clientService.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { refreshServiceChatOnMessage } from "./serviceLoading.ts";
import { applyServiceState, serviceActions, storeRequests, workedChat } from "./serviceState.ts";

/**
 * Each is told its chat, since another may be open once this code has come. It tells of its own failure on the error
 * line. True when it has succeeded.
 */
export interface ServiceChatHandlers {
  handleAcceptServiceChat(chatId: string): Promise<boolean>;
  handleClearServiceResponsible(chatId: string): Promise<boolean>;
  handleCreateServiceRequest(chatId: string, title: string): Promise<boolean>;
  handleResolveServiceRequest(chatId: string, requestId: string): Promise<boolean>;
  handleLinkExternalCase(chatId: string, requestId: string, linked: ExternalCase): Promise<boolean>;
  handleUnlinkExternalCase(chatId: string, requestId: string): Promise<boolean>;
  handleMoveChatToQueue(chatId: string, queueFolderId: string): Promise<boolean>;
  handleResolveServiceChat(chatId: string): Promise<boolean>;
  returnServiceChatToQueue(chatId: string): Promise<boolean>;
}

/**
 * Adds the property to the runtime's Handlers by declaration merging, which is what types
 * app.do.serviceChats elsewhere. It has no effect at run time.
 */
declare module "../../runtime/runtime.ts" {
  interface Handlers {
    serviceChats: ServiceChatHandlers;
  }
}

export function createServiceChatHandlers(app: AppRuntime): ServiceChatHandlers {
  /** A second press while the first is on its way does nothing. */
  let isActing = false;

  // Resolves to false and doesn't reject when the request fails, so callers need no catch of their
  // own.
  async function act(
    chatId: string,
    whatFailed: string,
    request: (token: string, chatId: string) => Promise<ServiceChatUpdate>,
    place: (held: readonly ClientServiceRequest[], answered: ClientServiceRequest) => ClientServiceRequest[] = replaced,
  ): Promise<boolean> {
    const login = currentLogin(app);
    // These refusals show no error text. The flag is set below before the first await, so a second
    // call in the same tick already meets it.
    if (!login || !workedChat(app, chatId) || isActing) return false;
    isActing = true;
    app.do.status.setErrorText("");
    try {
      const { state, request: answered } = await app.do.status.whileBusy(() => request(login.accessToken, chatId));
      // The user may have logged out or changed while the request was out. The answer then belongs
      // to a session that is gone and must not reach the slices.
      if (!login.isCurrent()) return false;
      app.resource(serviceActions).count++;
      // An answer without a ticket leaves the list alone.
      if (answered) storeRequests(app, chatId, (held) => place(held, answered));
      applyServiceState(app, chatId, state);
      return true;
    } catch (error) {
      if (login.isCurrent()) app.do.status.showFailedAction(error, whatFailed);
      return false;
    } finally {
      // Also reached from the early return for an outdated login. Without it, one failure would
      // block all later actions.
      isActing = false;
    }
  }

  return {
    // The endpoint already takes a token and a chat id, so it is passed as it is. Those that need
    // more are wrapped.
    handleAcceptServiceChat: (chatId) => act(chatId, "Не удалось взять чат в работу", apiAcceptResponsibility),
    handleClearServiceResponsible: (chatId) => act(chatId, "Не удалось снять ответственного", apiClearResponsibility),
    handleCreateServiceRequest: (chatId, title) =>
      act(
        chatId,
        "Не удалось создать запрос",
        (token) => apiCreateServiceRequest(token, chatId, { title }),
        placedFirst,
      ),
    // The ticket keeps its position. Once its status is "resolved" it stays in the stored list,
    // and the panel filters it out.
    handleResolveServiceRequest: (chatId, requestId) =>
      act(chatId, "Не удалось обработать запрос", (token) => apiResolveServiceRequest(token, chatId, requestId)),
    handleLinkExternalCase: (chatId, requestId, linked) =>
      act(chatId, "Не удалось связать внешний тикет", (token) => apiLinkExternalCase(token, chatId, requestId, linked)),
    handleUnlinkExternalCase: (chatId, requestId) =>
      act(chatId, "Не удалось отвязать внешний тикет", (token) => apiUnlinkExternalCase(token, chatId, requestId)),

    async handleMoveChatToQueue(chatId, queueFolderId) {
      // Read before the move, since the answer replaces the service state. For a chat that isn't
      // found, act gives false and the empty id goes unused.
      const spaceId = workedChat(app, chatId)?.service_state?.space_id ?? "";
      const isMoved = await act(chatId, "Не удалось перенести чат в очередь", (token) =>
        apiMoveConversationToQueue(token, chatId, queueFolderId),
      );
      // Its new queue may be one that this user doesn't see. A failure of this reading is not one of the move.
      if (isMoved) refreshServiceChatOnMessage(app, chatId, spaceId);
      return isMoved;
    },

    handleResolveServiceChat: (chatId) => act(chatId, "Не удалось завершить чат", apiResolveServiceConversation),
    // The answer may bring a ticket that the list doesn't hold yet, which the default placing
    // would drop.
    returnServiceChatToQueue: (chatId) =>
      act(chatId, "Не удалось вернуть чат в очередь", apiReopenServiceConversation, placedFirst),
  };
}

/**
 * Changes nothing when the list has no ticket with this id.
 */
function replaced(held: readonly ClientServiceRequest[], answered: ClientServiceRequest): ClientServiceRequest[] {
  return held.map((request) => (request.id === answered.id ? answered : request));
}

/**
 * Takes out an older copy first, so an id can't appear twice: a, b with b answered becomes b, a,
 * and with a new c it becomes c, a, b.
 */
function placedFirst(held: readonly ClientServiceRequest[], answered: ClientServiceRequest): ClientServiceRequest[] {
  return [answered, ...held.filter(({ id }) => id !== answered.id)];
}
