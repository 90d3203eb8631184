import type { Call } from "../../records/call.ts";
import type {
  ClientServiceQueue,
  DashboardPeriod,
  PublicServiceProfile,
  ServiceChatUpdate,
  ServiceQueueAnalytics,
  ServiceQueueSettings,
} from "../../records/clientService.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { Message } from "../../records/message.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { route } from "./wire.ts";

export interface OpenedServiceChat extends ServiceChatUpdate {
  conversation: ConversationSummary;
}

export function apiListServiceQueues(token: string, spaceId: string) {
  return apiRequest<{ queues?: ClientServiceQueue[] }>(route`/v1/client-service/spaces/${spaceId}/queues`, { token });
}

/** A server may leave out what is zero. */
const NO_FIGURES = {
  open_conversations: 0,
  unassigned_conversations: 0,
  open_assigned_conversations: 0,
  oldest_waiting_seconds: 0,
  sla_at_risk_conversations: 0,
  sla_breached_conversations: 0,
  new_requests: 0,
  resolved_requests: 0,
  median_first_response_seconds: 0,
  new: 0,
  resolved: 0,
  ok: 0,
  at_risk: 0,
  breached: 0,
  none: 0,
};

export async function apiGetServiceQueueAnalytics(
  token: string,
  spaceId: string,
  period: DashboardPeriod,
): Promise<ServiceQueueAnalytics> {
  const path = route`/v1/client-service/spaces/${spaceId}/queues/analytics?period=${period}`;
  const figures = await apiRequest<ServiceQueueAnalytics>(path, { token });
  return {
    ...figures,
    live: { ...NO_FIGURES, ...figures.live },
    period_metrics: { ...NO_FIGURES, ...figures.period_metrics },
    queues: figures.queues?.map((queue) => ({ ...NO_FIGURES, ...queue })),
    agents: figures.agents?.map((agent) => ({ ...NO_FIGURES, ...agent })),
    volume_trend: figures.volume_trend?.map((day) => ({ ...NO_FIGURES, ...day })),
    sla_health: { ...NO_FIGURES, ...figures.sla_health },
  };
}

export function apiUpdateServiceQueue(token: string, spaceId: string, queueId: string, settings: ServiceQueueSettings) {
  const path = route`/v1/client-service/spaces/${spaceId}/queues/${queueId}`;
  return apiRequest(path, { method: "PATCH", token, body: settings });
}

/** For visitors: sends no token, even while somebody is signed in. */
export function apiGetPublicServiceProfile(spaceId: string) {
  return apiRequest<PublicServiceProfile>(route`/v1/public/spaces/${spaceId}/service-profile`);
}

/** For visitors too. */
export function apiSendGuestQueueMessage(
  spaceId: string,
  queueId: string,
  message: { body: string; display_name?: string; visitor_id: string },
) {
  const path = route`/v1/public/spaces/${spaceId}/queues/${queueId}/guest-messages`;
  return apiRequest(path, { method: "POST", body: message });
}

/** The profile as members of the space see it. */
export function apiGetPublicServiceProfilePreview(token: string, spaceId: string) {
  return apiRequest<PublicServiceProfile>(route`/v1/spaces/${spaceId}/public-service-profile-preview`, { token });
}

export function apiSendQueueMessage(token: string, spaceId: string, queueId: string, message: { body: string }) {
  const path = `${publicQueuePath(spaceId, queueId)}/messages`;
  return apiRequest<OpenedServiceChat & { message: Message }>(path, { method: "POST", token, body: message });
}

export function apiOpenQueueConversation(token: string, spaceId: string, queueId: string) {
  return apiRequest<OpenedServiceChat>(`${publicQueuePath(spaceId, queueId)}/conversation`, { method: "POST", token });
}

export function apiCallQueue(token: string, spaceId: string, queueId: string) {
  const path = `${publicQueuePath(spaceId, queueId)}/calls`;
  return apiRequest<OpenedServiceChat & { call: Call }>(path, { method: "POST", token });
}

function publicQueuePath(spaceId: string, queueId: string): string {
  return route`/v1/client-service/public-spaces/${spaceId}/queues/${queueId}`;
}
