import type { ClientServiceRequest } from "../../../../client/records/clientService.ts";
import type { ConversationSummary, ServiceState } from "../../../../client/records/conversation.ts";
import { photoAddress } from "../../accounts/photos.ts";
import { displayName, userById } from "../../accounts/users.ts";
import { lastMessage } from "../../chats/history.ts";
import type { Seat } from "../../chats/membership.ts";
import type { Organisation } from "../../organisation.ts";
import {
  activeRequests,
  isServiceChat,
  queueOf,
  worstSlaState,
  type ServiceChat,
  type StoredRequest,
} from "./storedService.ts";

/** What the chat's record says beyond that of any other group. To its client, the service speaks with one voice. */
export function serviceFields(organisation: Organisation, seat: Seat): Partial<ConversationSummary> | undefined {
  const { conversation, member } = seat;
  if (!isServiceChat(conversation)) return undefined;
  const { service } = conversation;
  const fields: Partial<ConversationSummary> = { has_external_members: true, space_group_visibility: "" };
  if (!organisation.spaces.get(service.spaceId)?.roles.has(member.user.id)) {
    const isAnswered = (lastMessage(seat)?.senderId ?? member.user.id) !== member.user.id;
    const voice = { last_message_sender_label: service.lineTitle, last_message_sender_avatar_url: "" };
    return { ...fields, ...(isAnswered && voice), service_state: visitorState(conversation) };
  }
  const client = userById(organisation, service.clientId);
  return {
    ...fields,
    service_state: stateRecord(organisation, conversation),
    external_provider: service.provider ?? "",
    avatar_url: photoAddress("users", client),
    avatar_version: client.photo ? client.photoVersion : 0,
  };
}

/** Operators see the client's name, and the client that of the service. */
export function serviceTitle({ conversation, member }: Seat): string | undefined {
  if (!isServiceChat(conversation)) return undefined;
  const { clientId, lineTitle } = conversation.service;
  const client = conversation.members.get(clientId)?.user;
  return client && client !== member.user ? displayName(client) : lineTitle;
}

export function stateRecord(organisation: Organisation, chat: ServiceChat): ServiceState {
  const { service } = chat;
  const queue = queueOf(organisation.spaces.get(service.spaceId), service);
  const responsible = organisation.users.get(service.responsibleId ?? "");
  return {
    status: service.status,
    space_id: service.spaceId,
    conversation_id: chat.id,
    queue_folder_id: service.queueId,
    queue_title: queue?.title ?? "",
    responsible_user_id: responsible?.id ?? "",
    responsible_name: responsible ? displayName(responsible) : "",
    active_request_count: activeRequests(service).length,
    worst_sla_state: worstSlaState(service, queue),
  };
}

/** Who answers a client, how late, and whether they are done with it, is the space's own business. */
export function visitorState({ id, service }: ServiceChat): ServiceState {
  return {
    status: "open",
    space_id: service.spaceId,
    conversation_id: id,
    queue_folder_id: service.lineId,
    queue_title: service.lineTitle,
  };
}

export function requestRecord(request: StoredRequest): ClientServiceRequest {
  const { id, title, priority, category, resolvedAt, externalCase } = request;
  return {
    id,
    title,
    status: resolvedAt === undefined ? "open" : "resolved",
    priority,
    category,
    external_case_provider: externalCase?.provider ?? "",
    external_case_id: externalCase?.id ?? "",
    external_case_key: externalCase?.key ?? "",
    external_case_url: externalCase?.url ?? "",
  };
}
