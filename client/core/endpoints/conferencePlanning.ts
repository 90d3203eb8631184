import type {
  ConferenceInvitation,
  ConferencePlanRequest,
  PlanningCapabilities,
} from "../../records/conferencePlan.ts";
import type { FoundUser } from "../../records/search.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import type { ConferenceReply } from "./conferences.ts";
import { query, route } from "./wire.ts";

export interface ConferencePlanChange {
  title?: string;
  description?: string;
  planned_start_at?: string;
  planned_duration_minutes?: number;
  auto_start_recording?: boolean;
  planning?: ConferencePlanRequest;
}

/** One meeting of a series, or all that are still to come. */
export interface ScheduleCancellation {
  cancelScope: "occurrence" | "future";
  occurrenceId?: string;
}

export function apiGetConferencePlanningCapabilities(token: string) {
  return apiRequest<PlanningCapabilities>("/v1/conference-planning/capabilities", { token });
}

export function apiSearchConferenceInvitees(token: string, text: string) {
  const body = { query: text };
  return apiRequest<{ users?: FoundUser[] }>("/v1/conference-planning/search", { method: "POST", token, body });
}

export function apiUpdateConferencePlan(token: string, conferenceId: string, change: ConferencePlanChange) {
  const path = route`/v1/conferences/${conferenceId}/plan`;
  return apiRequest<ConferenceReply>(path, { method: "PATCH", token, body: change });
}

export function apiCancelConference(token: string, conferenceId: string) {
  return apiRequest<ConferenceReply>(route`/v1/conferences/${conferenceId}/cancel`, {
    method: "POST",
    token,
    body: {},
  });
}

export function apiCancelConferenceOccurrence(
  token: string,
  conferenceId: string,
  revision: number,
  schedule?: ScheduleCancellation,
) {
  const scope = schedule && {
    schedule_version: 1,
    cancel_scope: schedule.cancelScope,
    occurrence_id: schedule.occurrenceId,
  };
  const body = { planning: { revision, ...scope } };
  return apiRequest<ConferenceReply>(route`/v1/conferences/${conferenceId}/cancel`, { method: "POST", token, body });
}

export function apiListConferenceInvitations(token: string, conferenceId: string) {
  const path = route`/v1/conferences/${conferenceId}/invitations`;
  return apiRequest<{ invitations?: ConferenceInvitation[]; revision: number }>(path, { token });
}

export function apiResendConferenceInvitation(
  token: string,
  conferenceId: string,
  invitationId: string,
  revision: number,
) {
  const path = route`/v1/conferences/${conferenceId}/invitations/${invitationId}/resend`;
  return apiRequest(path, { method: "POST", token, body: { revision } });
}

/** The content is the text of an iCalendar file. A guest brings the token of the link. */
export function apiGetConferenceCalendar(token: string, conferenceId: string, joinLinkToken?: string) {
  const path = route`/v1/conferences/${conferenceId}/calendar.ics`;
  const parameters = query({ format: "json", join_link_token: joinLinkToken });
  return apiRequest<{ content: string }>(path + parameters, { token });
}
