import { addUser } from "../../accounts/users.ts";
import { tellConversation } from "../../chats/announcements.ts";
import { conversationRecord } from "../../chats/conversationRecord.ts";
import { requireRight, seatIn, type Seat } from "../../chats/membership.ts";
import { messageRecord } from "../../chats/messageRecord.ts";
import { postMessage } from "../../chats/posting.ts";
import { Refusal } from "../../http/replies.ts";
import { pageLimit, type SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";
import { placeCall } from "../calls/callCourse.ts";
import { callRecord } from "../calls/callRecord.ts";
import { liveCalls, takesPart, type StoredCall } from "../calls/storedCall.ts";
import { callerSpace } from "../spaces/spaceRules.ts";
import { findServiceSpaces, profileRecord, publicLine, publicSpace, type PublicLine } from "./publicLines.ts";
import { addServiceChat, noteCall } from "./serviceCourse.ts";
import { serviceCallee } from "./serviceCallee.ts";
import { visitorState } from "./serviceRecord.ts";
import { serviceChatsOf, type ServiceChat } from "./storedService.ts";

const LINE = "/v1/client-service/public-spaces/:id/queues/:queue";
const LONGEST_MESSAGE = 4000;
const LONGEST_NAME = 60;
const MINUTE = 60_000;
/** For one guest, and for all guests of a space together. */
const GUEST_MESSAGES_A_MINUTE = { one: 10, all: 120 };

/** What people outside a space do on its public lines: with an account in the messenger, and as guests. */
export function visitors(messenger: Messenger): void {
  const { organisation } = messenger;
  /** By space and visitor id, which only that visitor's browser knows. */
  const guestIds = messenger.keep("serviceGuests", () => new Map<string, string>());
  const guestSends = new Map<string, number[]>();

  function chatOn({ space, line }: PublicLine, client: User): ServiceChat {
    const held = serviceChatsOf(organisation, space.id).find(
      ({ service }) => service.clientId === client.id && service.lineId === line.id,
    );
    if (held) return held;
    const chat = addServiceChat(organisation, { client, space, line });
    // To the operators it is nothing before its first message or call.
    for (const member of chat.members.values()) member.listed = member.user === client;
    return chat;
  }

  /** The caller's own chat with the line that the route names. */
  function openChat({ user, param }: SignedRequest): { chat: ServiceChat; seat: Seat; line: PublicLine } {
    const held = organisation.spaces.get(param("id"));
    const space = held?.roles.has(user.id) ? held : publicSpace(organisation, param("id"));
    const line = publicLine(space, param("queue"));
    const chat = chatOn(line, user);
    const seat = seatIn(organisation, chat.id, user.id);
    seat.member.listed = true;
    return { chat, seat, line };
  }

  function requireCalm(key: string, most: number) {
    const recent = (guestSends.get(key) ?? []).filter((time) => time > Date.now() - MINUTE);
    if (recent.length >= most) {
      const details = { retry_after_seconds: 60 };
      throw new Refusal(429, "too_many_messages", "Слишком много сообщений подряд. Подождите минуту.", details);
    }
    guestSends.set(key, [...recent, Date.now()]);
  }

  messenger.publicRoute("GET /v1/public/spaces/:id/service-profile", ({ param }) =>
    profileRecord(publicSpace(organisation, param("id"))),
  );

  messenger.route("GET /v1/spaces/:id/public-service-profile-preview", (request) =>
    profileRecord(callerSpace(organisation, request)),
  );

  messenger.route("GET /v1/search/public-service-spaces", ({ query }) => ({
    results: findServiceSpaces(organisation, query.get("q") ?? "", pageLimit(query, 6)),
  }));

  messenger.route(`POST ${LINE}/conversation`, (request) => {
    const { chat, seat } = openChat(request);
    return { conversation: tellConversation(messenger, seat, "conversation.created"), state: visitorState(chat) };
  });

  messenger.route(`POST ${LINE}/messages`, (request) => {
    const body = messageOf(request.body.text("body"));
    const { chat, seat, line } = openChat(request);
    requireRight(line.line.queue.public_chat_enabled);
    const message = postMessage(messenger, seat, { body });
    return {
      conversation: conversationRecord(organisation, seat),
      message: messageRecord(organisation, seat, message),
      state: visitorState(chat),
    };
  });

  messenger.route(`POST ${LINE}/calls`, (request) => {
    const { chat, seat, line } = openChat(request);
    requireRight(line.line.queue.public_call_enabled);
    const isOwn = (call: StoredCall) => call.conversationId === chat.id && takesPart(call, request.user.id);
    let call = liveCalls(messenger).find(isOwn);
    if (!call) {
      const callee = serviceCallee(messenger, chat, request.user);
      noteCall(messenger, chat);
      call = placeCall(messenger, request, { conversationId: chat.id, kind: "audio", callee });
    }
    return {
      conversation: conversationRecord(organisation, seat),
      call: callRecord(messenger, call, request),
      state: visitorState(chat),
    };
  });

  messenger.publicRoute("POST /v1/public/spaces/:id/queues/:queue/guest-messages", ({ param, body }) => {
    const line = publicLine(publicSpace(organisation, param("id")), param("queue"));
    requireRight(line.line.queue.public_chat_enabled);
    const text = messageOf(body.text("body"));
    const visitorId = body.text("visitor_id");
    if (!/^[\w-]{8,100}$/.test(visitorId))
      throw new Refusal(400, "invalid_visitor", "Обновите страницу и попробуйте снова.");
    const key = `${line.space.id} ${visitorId}`;
    requireCalm(key, GUEST_MESSAGES_A_MINUTE.one);
    requireCalm(line.space.id, GUEST_MESSAGES_A_MINUTE.all);
    const guest =
      organisation.users.get(guestIds.get(key) ?? "") ??
      addUser(organisation, { isGuest: true, firstName: "Гость сайта" });
    guestIds.set(key, guest.id);
    guest.firstName = nameOf(body.text("display_name")) || guest.firstName;
    const seat = seatIn(organisation, chatOn(line, guest).id, guest.id);
    postMessage(messenger, seat, { body: text });
  });
}

function messageOf(text: string): string {
  const body = text.trim();
  if (!body) throw new Refusal(400, "empty_message", "Сообщение не может быть пустым.");
  if (body.length <= LONGEST_MESSAGE) return body;
  throw new Refusal(400, "message_too_long", `Сообщение длиннее ${LONGEST_MESSAGE} символов. Сократите его.`);
}

/** One line of visible characters. */
function nameOf(text: string): string {
  return text
    .replace(/[\p{C}\s]+/gu, " ")
    .trim()
    .slice(0, LONGEST_NAME)
    .toWellFormed();
}
