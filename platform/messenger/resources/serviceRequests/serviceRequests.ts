import { callerSeat } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { StoredSpace } from "../../organisation.ts";
import { queueIn } from "../clientService/storedQueue.ts";
import { announceService, newRequest, reopen } from "./serviceCourse.ts";
import { requestRecord, stateRecord } from "./serviceRecord.ts";
import { activeRequests, isServiceChat, queueOf, type ServiceChat, type StoredRequest } from "./storedService.ts";

interface Desk {
  chat: ServiceChat;
  space: StoredSpace;
}

const CHAT = "/v1/client-service/conversations/:id";
const LONGEST_TITLE = 500;

/** What the operators of a space do with the chats of its clients. */
export function serviceRequests(messenger: Messenger): void {
  const { organisation } = messenger;

  /** To the client, the work on their chat does not exist. */
  function deskOf(request: SignedRequest): Desk {
    const chat = callerSeat(organisation, request).conversation;
    const space = organisation.spaces.get(chat.service?.spaceId ?? "");
    if (isServiceChat(chat) && space?.roles.has(request.user.id)) return { chat, space };
    throw new Refusal(404, "service_chat_not_found", "Это не обращение клиента, или оно вам больше не доступно.");
  }

  /** A route that changes the chat, and answers with how it stands and with the request that it was about. */
  function action(pattern: string, act: (desk: Desk, request: SignedRequest) => StoredRequest | void): void {
    messenger.route(pattern, (request) => {
      const desk = deskOf(request);
      const touched = act(desk, request);
      announceService(messenger, desk.chat);
      return { state: stateRecord(organisation, desk.chat), request: touched && requestRecord(touched) };
    });
  }

  messenger.route(`GET ${CHAT}/requests`, (request) => {
    const { chat } = deskOf(request);
    return { requests: chat.service.requests.map(requestRecord), state: stateRecord(organisation, chat) };
  });

  action(`POST ${CHAT}/requests`, ({ chat, space }, { body }) => {
    requireOpen(chat);
    const title = body.text("title").trim();
    if (title.length > LONGEST_TITLE) {
      throw new Refusal(400, "title_too_long", `Опишите запрос короче: до ${LONGEST_TITLE} символов.`);
    }
    const made = newRequest(title, queueOf(space, chat.service));
    // Whoever makes it is already in the talk.
    made.answeredAt = made.createdAt;
    chat.service.requests.unshift(made);
    return made;
  });

  action(`POST ${CHAT}/requests/:request/resolve`, ({ chat }, { param, user }) => {
    const request = requestIn(chat, param("request"));
    request.resolvedAt ??= Date.now();
    request.resolvedById ??= user.id;
    return request;
  });

  action(`POST ${CHAT}/requests/:request/external-case`, ({ chat }, { param, body }) => {
    const request = requestIn(chat, param("request"));
    const [provider, id, key, url] = ["provider", "external_case_id", "key", "url"].map((name) =>
      body.text(name).trim(),
    );
    if (!provider || !id) throw new Refusal(400, "invalid_case", "Укажите систему и номер внешнего тикета.");
    if (url && !/^https?:\/\//i.test(url)) {
      throw new Refusal(400, "invalid_case_url", "Ссылка на тикет должна начинаться с https:// или http://.");
    }
    request.externalCase = { provider, id, key: key || id, url: url ?? "" };
    return request;
  });

  action(`DELETE ${CHAT}/requests/:request/external-case`, ({ chat }, { param }) => {
    const request = requestIn(chat, param("request"));
    request.externalCase = undefined;
    return request;
  });

  action(`POST ${CHAT}/responsibility/accept`, ({ chat }, { user }) => {
    requireOpen(chat);
    chat.service.responsibleId = user.id;
  });

  action(`POST ${CHAT}/responsibility/clear`, ({ chat }) => {
    requireOpen(chat);
    chat.service.responsibleId = undefined;
  });

  action(`POST ${CHAT}/queue`, ({ chat, space }, { body }) => {
    requireOpen(chat);
    const queue = queueIn(space, body.text("space_folder_id"));
    if (queue.id === chat.service.queueId) return;
    chat.service.queueId = queue.id;
    chat.service.responsibleId = queue.queue.default_responsible_user_id || undefined;
  });

  action(`POST ${CHAT}/resolve`, ({ chat }) => {
    if (activeRequests(chat.service).length > 0) {
      throw new Refusal(409, "active_requests", "Сначала обработайте активные тикеты.");
    }
    chat.service.status = "resolved";
    chat.service.waitingSince = undefined;
    messenger.happenings.emit("clientServed", chat);
  });

  action(`POST ${CHAT}/reopen`, ({ chat: { service }, space }) =>
    // A colleague, or the client, may have been faster.
    service.status === "open" ? activeRequests(service)[0] : reopen(space, service, ""),
  );
}

function requireOpen({ service }: ServiceChat): void {
  if (service.status === "open") return;
  throw new Refusal(409, "service_chat_resolved", "Чат уже завершён. Сначала верните его в очередь.");
}

function requestIn({ service }: ServiceChat, id: string): StoredRequest {
  const request = service.requests.find((held) => held.id === id);
  if (!request) throw new Refusal(404, "service_request_not_found", "Этого запроса в чате уже нет.");
  return request;
}
