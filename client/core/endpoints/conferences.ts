import type { Conference, ConferenceJoinPolicy } from "../../records/conference.ts";
import type { ConferenceOccurrence, ConferencePlanRequest } from "../../records/conferencePlan.ts";
import type { ConferenceSessionSummary } from "../../records/conferenceSession.ts";
import { markTokenReady } from "../calls/startupTrace.ts";
import { dedupedGet } from "../coalescing/InFlightReads.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { serializeByKey } from "../scheduling/serialQueue.ts";
import { type ParticipantMediaChange, participantMediaFields } from "./calls.ts";
import { query, route } from "./wire.ts";

export interface ConferenceReply {
  conference: Conference;
}

export interface ConferenceList {
  conferences?: Conference[];
  history?: ConferenceSessionSummary[];
  occurrence_history?: ConferenceOccurrence[];
}

export interface ConferenceStartRequest {
  title?: string;
  description?: string;
  plannedStartAt?: string;
  plannedDurationMinutes?: number;
  joinPolicy?: ConferenceJoinPolicy;
  password?: string;
  autoStartRecording?: boolean;
}

export interface ConferenceCreateRequest extends ConferenceStartRequest {
  planning?: ConferencePlanRequest;
  spaceId?: string;
  chatConversationId?: string;
}

export interface ConferenceJoinInput {
  password?: string;
  joinLinkToken?: string;
  sessionId?: string;
  invitationGeneration?: number;
  /** The join is the answer to a ringing invitation. */
  invitationAnswer?: boolean;
  videoEnabled?: boolean;
  microphoneMuted?: boolean;
}

export interface ConferenceSettingsChange {
  joinPolicy?: ConferenceJoinPolicy;
  passwordRequired?: boolean;
  password?: string;
  autoStartRecording?: boolean;
}

export function apiListConferences(token: string) {
  return dedupedGet<ConferenceList>("/v1/conferences", { token });
}

/** For guests, who have no token yet. */
export function apiResolveConferenceLink(linkToken: string) {
  return apiRequest<ConferenceReply>(route`/v1/conference-links/${linkToken}`);
}

export function apiCreateConference(token: string, request: ConferenceCreateRequest) {
  return apiRequest<ConferenceReply>("/v1/conferences", {
    method: "POST",
    token,
    body: {
      planning: request.planning,
      space_id: request.spaceId,
      chat_conversation_id: request.chatConversationId,
      ...startFields(request),
    },
  });
}

export function apiGetConference(token: string, conferenceId: string, joinLinkToken?: string) {
  const path = route`/v1/conferences/${conferenceId}` + query({ join_link_token: joinLinkToken || undefined });
  return apiRequest<ConferenceReply>(path, { token }).then(traced);
}

export function apiJoinConference(token: string, conferenceId: string, join: ConferenceJoinInput = {}) {
  return postInTurn(token, conferenceId, "join", {
    password: join.password,
    join_link_token: join.joinLinkToken,
    session_id: join.sessionId,
    invitation_generation: join.invitationGeneration,
    invitation_answer: join.invitationAnswer,
    video_enabled: Boolean(join.videoEnabled),
    microphone_muted: Boolean(join.microphoneMuted),
  }).then(traced);
}

export function apiLeaveConference(token: string, conferenceId: string) {
  return postInTurn(token, conferenceId, "leave");
}

export function apiEndConference(token: string, conferenceId: string, sessionId?: string) {
  return postInTurn(token, conferenceId, "end", { session_id: sessionId });
}

/** A key to the media room for the compact call window. */
export function apiSubscribeConferenceMini(token: string, conferenceId: string) {
  const path = route`/v1/conferences/${conferenceId}/mini-subscription`;
  return apiRequest<{ join_token: string }>(path, { method: "POST", token });
}

export function apiStartConferenceRecording(token: string, conferenceId: string) {
  return apiRequest<ConferenceReply>(route`/v1/conferences/${conferenceId}/recordings/start`, {
    method: "POST",
    token,
  });
}

export function apiStopConferenceRecording(token: string, conferenceId: string) {
  return apiRequest<ConferenceReply>(route`/v1/conferences/${conferenceId}/recordings/stop`, { method: "POST", token });
}

export function apiRetryRecordingTranscription(token: string, conferenceId: string, recordingId: string) {
  const path = route`/v1/conferences/${conferenceId}/recordings/${recordingId}/transcription/retry`;
  return apiRequest(path, { method: "POST", token });
}

export function apiSetConferenceParticipantMedia(token: string, conferenceId: string, change: ParticipantMediaChange) {
  const path = route`/v1/conferences/${conferenceId}/participant`;
  return apiRequest<ConferenceReply>(path, { method: "PUT", token, body: participantMediaFields(change) });
}

export function apiSetConferenceJoinPolicy(token: string, conferenceId: string, policy: ConferenceJoinPolicy) {
  const path = route`/v1/conferences/${conferenceId}/join-policy`;
  return apiRequest<ConferenceReply>(path, { method: "PUT", token, body: { join_policy: policy } });
}

export function apiSetConferencePassword(
  token: string,
  conferenceId: string,
  { passwordRequired, password }: { passwordRequired: boolean; password?: string },
) {
  const body = { password_required: passwordRequired, password };
  return apiRequest<ConferenceReply>(route`/v1/conferences/${conferenceId}/password`, { method: "PUT", token, body });
}

export function apiUpdateConferenceSettings(token: string, conferenceId: string, change: ConferenceSettingsChange) {
  return apiRequest<ConferenceReply>(route`/v1/conferences/${conferenceId}/settings`, {
    method: "PUT",
    token,
    body: {
      join_policy: change.joinPolicy,
      password_required: change.passwordRequired,
      password: change.password,
      auto_start_recording: change.autoStartRecording,
    },
  });
}

/** A request to join goes by the id of the user who waits. */
export function apiAnswerJoinRequest(token: string, conferenceId: string, userId: string, approve: boolean) {
  const path = route`/v1/conferences/${conferenceId}/join-requests/${userId}`;
  return apiRequest<ConferenceReply>(path, { method: "PUT", token, body: { approve } });
}

/** Answers 404 when the chat has none. */
export function apiGetChatConference(token: string, conversationId: string) {
  return apiRequest<ConferenceReply>(route`/v1/conversations/${conversationId}/conference`, { token });
}

export function apiCreateChatConference(token: string, conversationId: string) {
  return apiRequest<ConferenceReply>(route`/v1/conversations/${conversationId}/conference`, { method: "POST", token });
}

export function apiStartChatConference(token: string, conversationId: string, request: ConferenceStartRequest = {}) {
  const path = route`/v1/conversations/${conversationId}/conference/start`;
  return apiRequest<ConferenceReply>(path, { method: "POST", token, body: startFields(request) });
}

/** A slow leave must not overtake the join that follows it. */
function postInTurn(token: string, conferenceId: string, action: "join" | "leave" | "end", body?: object) {
  const path = route`/v1/conferences/${conferenceId}/${action}`;
  return serializeByKey(conferenceId, () => apiRequest<ConferenceReply>(path, { method: "POST", token, body }));
}

function startFields(request: ConferenceStartRequest) {
  return {
    title: request.title,
    description: request.description,
    planned_start_at: request.plannedStartAt,
    planned_duration_minutes: request.plannedDurationMinutes,
    join_policy: request.joinPolicy,
    password: request.password,
    auto_start_recording: request.autoStartRecording,
  };
}

function traced(reply: ConferenceReply): ConferenceReply {
  markTokenReady("conference", reply.conference);
  return reply;
}
