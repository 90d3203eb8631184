import {
  apiAcceptResponsibility,
  apiClearResponsibility,
  apiCreateServiceRequest,
  apiLinkExternalCase,
  apiListServiceRequests,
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
import { createOnce } from "../../core/requests/createOnce.ts";
import { refreshServiceChatOnMessage } from "./serviceLoading.ts";
import { applyServiceState, openServiceChat, serviceActions, serviceRequests, storeRequests } from "./serviceState.ts";

/** Each acts on the open chat and tells of its own failure on the error line. True when it has succeeded. */
export interface ServiceChatHandlers {
  handleAcceptServiceChat(): Promise<boolean>;
  handleClearServiceResponsible(): Promise<boolean>;
  handleCreateServiceRequest(title: string): Promise<boolean>;
  handleResolveServiceRequest(requestId: string): Promise<boolean>;
  handleLinkExternalCase(requestId: string, linked: ExternalCase): Promise<boolean>;
  handleUnlinkExternalCase(requestId: string): Promise<boolean>;
  handleMoveChatToQueue(queueFolderId: string): Promise<boolean>;
  handleResolveServiceChat(): Promise<boolean>;
  returnServiceChatToQueue(): Promise<boolean>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    serviceChats: ServiceChatHandlers;
  }
}

export function createServiceChatHandlers(app: AppRuntime): ServiceChatHandlers {
  /** A second press while the first is on its way does nothing. */
  let isActing = false;

  async function act(
    whatFailed: string,
    request: (token: string, chatId: string) => Promise<ServiceChatUpdate>,
    place: (held: readonly ClientServiceRequest[], answered: ClientServiceRequest) => ClientServiceRequest[] = replaced,
  ): Promise<boolean> {
    const login = currentLogin(app);
    const chat = openServiceChat(app);
    if (!login || !chat || isActing) return false;
    isActing = true;
    app.do.status.setErrorText("");
    try {
      const { state, request: answered } = await app.do.status.whileBusy(() => request(login.accessToken, chat.id));
      if (!login.isCurrent()) return false;
      app.resource(serviceActions).count++;
      if (answered) storeRequests(app, chat.id, (held) => place(held, answered));
      applyServiceState(app, chat.id, state);
      return true;
    } catch (error) {
      if (login.isCurrent()) app.do.status.showFailedAction(error, whatFailed);
      return false;
    } finally {
      isActing = false;
    }
  }

  function createTicket(token: string, chatId: string, title: string): Promise<ServiceChatUpdate> {
    const { unansweredTickets } = app.resource(serviceActions);
    const key = `${chatId} ${title}`;
    const unanswered = unansweredTickets.get(key) ?? [];
    unansweredTickets.set(key, unanswered);
    const listed = (request: ClientServiceRequest) => ({ id: request.id, title: request.title ?? "", request });
    return createOnce(unanswered, {
      title,
      before: (app.slice(serviceRequests).get().requestsByChat[chatId] ?? []).map(listed),
      create: () => apiCreateServiceRequest(token, chatId, { title }),
      async list() {
        const { requests = [], state } = await apiListServiceRequests(token, chatId);
        return requests.map((request) => ({ ...listed(request), state }));
      },
      adopt: async ({ request, state }) => ({ request, state }),
    });
  }

  return {
    handleAcceptServiceChat: () => act("Не удалось взять чат в работу", apiAcceptResponsibility),
    handleClearServiceResponsible: () => act("Не удалось снять ответственного", apiClearResponsibility),
    handleCreateServiceRequest: (title) =>
      act("Не удалось создать запрос", (token, chatId) => createTicket(token, chatId, title), placedFirst),
    handleResolveServiceRequest: (requestId) =>
      act("Не удалось обработать запрос", (token, chatId) => apiResolveServiceRequest(token, chatId, requestId)),
    handleLinkExternalCase: (requestId, linked) =>
      act("Не удалось связать внешний тикет", (token, chatId) => apiLinkExternalCase(token, chatId, requestId, linked)),
    handleUnlinkExternalCase: (requestId) =>
      act("Не удалось отвязать внешний тикет", (token, chatId) => apiUnlinkExternalCase(token, chatId, requestId)),

    async handleMoveChatToQueue(queueFolderId) {
      const chat = openServiceChat(app);
      const isMoved = await act("Не удалось перенести чат в очередь", (token, chatId) =>
        apiMoveConversationToQueue(token, chatId, queueFolderId),
      );
      // Its new queue may be one that this user doesn't see. A failure of this reading is not one of the move.
      if (isMoved && chat) refreshServiceChatOnMessage(app, chat.id, chat.service_state?.space_id ?? "");
      return isMoved;
    },

    handleResolveServiceChat: () => act("Не удалось завершить чат", apiResolveServiceConversation),
    returnServiceChatToQueue: () => act("Не удалось вернуть чат в очередь", apiReopenServiceConversation, placedFirst),
  };
}

function replaced(held: readonly ClientServiceRequest[], answered: ClientServiceRequest): ClientServiceRequest[] {
  return held.map((request) => (request.id === answered.id ? answered : request));
}

function placedFirst(held: readonly ClientServiceRequest[], answered: ClientServiceRequest): ClientServiceRequest[] {
  return [answered, ...held.filter(({ id }) => id !== answered.id)];
}
