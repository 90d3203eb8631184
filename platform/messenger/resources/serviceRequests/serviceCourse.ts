// How the chat of a client goes from its first message to the archive. Who may do what is the routes' business.
import { randomUUID } from "node:crypto";
import { tellConversation } from "../../chats/announcements.ts";
import { addConversation, addMember } from "../../chats/membership.ts";
import type { Messenger } from "../../messenger.ts";
import type { Organisation, StoredMessage, StoredSpace, User } from "../../organisation.ts";
import { archiveOf, lineTitle, type QueueFolder } from "../clientService/storedQueue.ts";
import { dismissMember } from "../groups/groupRules.ts";
import {
  activeRequests,
  isOperator,
  queueOf,
  serviceChatsOf,
  type ServiceChat,
  type StoredRequest,
  type StoredService,
} from "./storedService.ts";

interface NewServiceChat {
  id?: string;
  client: User;
  space: StoredSpace;
  line: QueueFolder;
  provider?: string;
  createdAt?: number;
}

const LONGEST_TITLE = 80;

/** Without a word to anyone. */
export function addServiceChat(organisation: Organisation, details: NewServiceChat): ServiceChat {
  const { id, client, space, line, provider, createdAt } = details;
  const service: StoredService = {
    spaceId: space.id,
    queueId: line.id,
    lineId: line.id,
    lineTitle: lineTitle(line),
    clientId: client.id,
    provider,
    status: "open",
    responsibleId: line.queue.default_responsible_user_id || undefined,
    requests: [],
  };
  const conversation = addConversation(organisation, { id, type: "group", spaceId: space.id, createdAt }, [client]);
  // What operators note down is not for the client.
  const chat = Object.assign(conversation, { service, memoForSpaceOnly: true });
  for (const operatorId of operatorsOf(organisation, space, service)) {
    const operator = organisation.users.get(operatorId);
    if (operator) addMember(chat, operator);
  }
  // Nobody owns a client.
  for (const member of chat.members.values()) member.role = "member";
  placeInFolder(space, chat);
  return chat;
}

export function newRequest(title: string, line: QueueFolder | undefined, createdAt = Date.now()): StoredRequest {
  const priority = (["low", "high", "urgent"] as const).find((name) => name === line?.queue.default_priority);
  return { id: randomUUID(), title, priority: priority ?? "normal", category: "", createdAt };
}

/** Writes down what the chat's newest message means for its requests. Tells whether that has changed any of them. */
export function noteMessage({ spaces }: Organisation, chat: ServiceChat, message: StoredMessage): boolean {
  const { service } = chat;
  const { createdAt } = message;
  if (message.senderId !== service.clientId) {
    const unanswered = activeRequests(service).filter(({ answeredAt }) => answeredAt === undefined);
    for (const request of unanswered) request.answeredAt = createdAt;
    const wasWaiting = service.waitingSince !== undefined;
    service.waitingSince = undefined;
    return wasWaiting || unanswered.length > 0;
  }
  const wasWaiting = service.waitingSince !== undefined;
  service.waitingSince ??= createdAt;
  if (service.status === "open" && service.requests.length > 0) return !wasWaiting;
  reopen(spaces.get(service.spaceId), service, titleFrom(message.body), createdAt);
  return true;
}

/** The chat returns to its queue, and to its operator if they still work there. */
export function reopen(space: StoredSpace | undefined, service: StoredService, title: string, time = Date.now()) {
  const queue = queueOf(space, service);
  const request = newRequest(title, queue, time);
  service.status = "open";
  service.requests.unshift(request);
  if (!space || !service.responsibleId || !isOperator(space, service, service.responsibleId)) {
    service.responsibleId = queue?.queue.default_responsible_user_id || undefined;
  }
  return request;
}

/** A call brings the chat to the operators as a message does. */
export function noteCall(messenger: Messenger, chat: ServiceChat): void {
  const { service, members } = chat;
  const space = messenger.organisation.spaces.get(service.spaceId);
  if (service.status === "resolved" || service.requests.length === 0) reopen(space, service, "Звонок");
  for (const member of [...members.values()].filter(({ listed }) => !listed)) {
    member.listed = true;
    tellConversation(messenger, { conversation: chat, member }, "conversation.created");
  }
  announceService(messenger, chat);
}

/** After every change: those who may see the chat have it, in the right folder, and everyone hears of it. */
export function announceService(messenger: Messenger, chat: ServiceChat): void {
  const { organisation } = messenger;
  const { spaceId: space_id, clientId } = chat.service;
  const space = organisation.spaces.get(space_id);
  seatOperators(messenger, space, chat);
  const client = chat.members.get(clientId);
  if (client?.listed) tellConversation(messenger, { conversation: chat, member: client });
  messenger.changed();
  if (!space) return;
  placeInFolder(space, chat);
  for (const userId of space.roles.keys().filter((id) => chat.members.has(id) && messenger.realtime.hasListened(id))) {
    messenger.realtime.publish(userId, {
      type: "service_queue.conversation_updated",
      conversation_id: chat.id,
      payload: { conversation_id: chat.id, space_id },
    });
  }
}

/** Who works in a queue follows from the space, its folders and the queue's settings. */
export function followSpace(messenger: Messenger, space: StoredSpace): void {
  const held = messenger.organisation.spaces.get(space.id);
  for (const chat of serviceChatsOf(messenger.organisation, space.id)) {
    seatOperators(messenger, held, chat);
    if (held) placeInFolder(held, chat);
  }
}

function seatOperators(messenger: Messenger, space: StoredSpace | undefined, chat: ServiceChat): void {
  const { service, members } = chat;
  const responsible = messenger.organisation.users.get(service.responsibleId ?? "");
  // A request of somebody who no longer works on it would wait for them for ever.
  if (space && responsible && !responsible.isVirtual && !isOperator(space, service, responsible.id)) {
    service.responsibleId = undefined;
  }
  const wanted = new Set(space && operatorsOf(messenger.organisation, space, service));
  for (const member of [...members.values()]) {
    if (member.user.id === service.clientId || wanted.has(member.user.id)) continue;
    dismissMember(messenger, { conversation: chat, member });
  }
  for (const id of wanted.difference(members)) {
    const user = messenger.organisation.users.get(id);
    if (!user) continue;
    addMember(chat, user);
    const member = members.get(id);
    if (!member) continue;
    // Until its first message, only the client has the chat.
    member.listed = service.requests.length > 0;
    if (member.listed) tellConversation(messenger, { conversation: chat, member }, "conversation.created");
  }
}

/** An AI agent only where it was chosen. */
function operatorsOf({ users }: Organisation, space: StoredSpace, service: StoredService): string[] {
  const team = queueOf(space, service)?.queue.team_member_ids ?? [];
  const isChosen = (id: string) => id === service.responsibleId || team.includes(id);
  const mayAnswer = (id: string) => !users.get(id)?.isVirtual || isChosen(id);
  return [...space.roles.keys().filter((id) => isOperator(space, service, id) && mayAnswer(id))];
}

/** A resolved chat stands in the archive of its queue; without one, nowhere. */
export function placeInFolder(space: StoredSpace, chat: ServiceChat): void {
  const queue = queueOf(space, chat.service);
  const target = queue && (chat.service.status === "resolved" ? archiveOf(space, queue) : queue);
  for (const folder of space.folders) {
    const holds = folder.conversationIds.includes(chat.id);
    if (folder === target && !holds) folder.conversationIds = [chat.id, ...folder.conversationIds];
    if (folder !== target && holds) folder.conversationIds = folder.conversationIds.filter((id) => id !== chat.id);
  }
}

function titleFrom(body: string): string {
  const line = body.trim().split("\n", 1)[0]?.trim() ?? "";
  return line.length > LONGEST_TITLE ? `${line.slice(0, LONGEST_TITLE - 1).trimEnd()}…` : line;
}
