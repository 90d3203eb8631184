import type {
  ConferenceAttendance,
  ConferenceSessionReport,
  RosterInviteMode,
  RosterSnapshot,
  WhiteboardSnapshot,
} from "../../records/conferenceSession.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { route } from "./wire.ts";

export function apiGetConferenceSession(token: string, sessionId: string) {
  return apiRequest<{ session: ConferenceSessionReport }>(route`/v1/conference-sessions/${sessionId}`, { token });
}

export function apiGetConferenceAttendance(
  token: string,
  conferenceId: string,
  sessionId: string,
  signal?: AbortSignal,
) {
  const path = route`/v1/conferences/${conferenceId}/attendance?session_id=${sessionId}`;
  return apiRequest<{ attendance: ConferenceAttendance }>(path, { token, signal });
}

export function apiGetConferenceRoster(token: string, sessionId: string, offset = 0) {
  const path = route`/v1/conference-sessions/${sessionId}/roster?offset=${offset}&limit=100&q=`;
  return apiRequest<RosterSnapshot>(path, { token });
}

/** A second try for the same user and mode brings the same key. */
export function apiInviteToConference(
  token: string,
  sessionId: string,
  userId: string,
  mode: RosterInviteMode,
  idempotencyKey: string,
) {
  const body = { user_id: userId, mode, idempotency_key: idempotencyKey };
  return apiRequest(route`/v1/conference-sessions/${sessionId}/invitations`, { method: "POST", token, body });
}

export function apiCancelConferenceInvitation(
  token: string,
  sessionId: string,
  userId: string,
  invitationGeneration: number,
) {
  const body = { user_id: userId, invitation_generation: invitationGeneration };
  return apiRequest(route`/v1/conference-sessions/${sessionId}/invitations/cancel`, { method: "POST", token, body });
}

export function apiDismissConferenceInvitation(token: string, sessionId: string, invitationGeneration = 1) {
  const body = { invitation_generation: invitationGeneration };
  return apiRequest(route`/v1/conference-sessions/${sessionId}/dismiss`, { method: "POST", token, body });
}

/** The transport of a session's drawing sheet. */
export function apiConferenceWhiteboard(token: string, sessionId: string) {
  const path = route`/v1/conference-sessions/${sessionId}/whiteboard`;
  return {
    read: (signal?: AbortSignal) => apiRequest<WhiteboardSnapshot>(path, { token, signal }),
    create: (requestId?: string) =>
      apiRequest<WhiteboardSnapshot>(path, {
        method: "POST",
        token,
        headers: requestId ? { "X-Request-Id": requestId } : undefined,
      }),
    apply: (pending: { operation_id: string; action: object }) =>
      apiRequest<WhiteboardSnapshot>(`${path}/actions`, { method: "POST", token, body: pending }),
  };
}
