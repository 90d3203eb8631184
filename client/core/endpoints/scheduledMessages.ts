import type { Mention } from "../../records/message.ts";
import type { ScheduledMessage, ScheduleFrequency } from "../../records/scheduledMessage.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { route } from "./wire.ts";

export interface ScheduledMessageInput {
  body: string;
  mentions?: readonly Mention[];
  frequency: ScheduleFrequency;
  sendAt: string;
  /** Repeats keep their local time in this zone. */
  timezone: string;
}

export function apiListScheduledMessages(token: string, conversationId: string) {
  const path = route`/v1/conversations/${conversationId}/scheduled-messages`;
  return apiRequest<{ messages?: ScheduledMessage[] }>(path, { token });
}

export function apiCreateScheduledMessage(token: string, conversationId: string, input: ScheduledMessageInput) {
  const path = route`/v1/conversations/${conversationId}/scheduled-messages`;
  return apiRequest(path, { method: "POST", token, body: scheduleFields(input) });
}

export function apiUpdateScheduledMessage(
  token: string,
  conversationId: string,
  scheduledId: string,
  input: ScheduledMessageInput,
) {
  const path = route`/v1/conversations/${conversationId}/scheduled-messages/${scheduledId}`;
  return apiRequest(path, { method: "PATCH", token, body: scheduleFields(input) });
}

export function apiDeleteScheduledMessage(token: string, conversationId: string, scheduledId: string) {
  const path = route`/v1/conversations/${conversationId}/scheduled-messages/${scheduledId}`;
  return apiRequest(path, { method: "DELETE", token });
}

function scheduleFields({ body, mentions, frequency, sendAt, timezone }: ScheduledMessageInput) {
  return { body, mentions, frequency, send_at: sendAt, timezone };
}
