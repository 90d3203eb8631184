import { type Call, type CallHistoryEntry, type CallKind, isEndedCallStatus } from "../../records/call.ts";
import { markTokenReady } from "../calls/startupTrace.ts";
import { dedupedGet } from "../coalescing/InFlightReads.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { hasErrorCode, hasErrorStatus } from "../requests/ApiRequestError.ts";
import { authRuntime } from "../requests/authRuntime.ts";
import { NO_CACHE, route } from "./wire.ts";

export interface CallReply {
  call: Call;
}

/** Only the fields that are given change. */
export interface ParticipantMediaChange {
  microphoneMuted?: boolean;
  cameraMuted?: boolean;
  videoEnabled?: boolean;
}

const MAX_QUALITY_EVENTS = 20;

export function apiListCalls(token: string, signal?: AbortSignal) {
  return dedupedGet<{ calls?: CallHistoryEntry[] }>("/v1/calls", { token, signal });
}

export function apiStartCall(token: string, { conversationId, kind }: { conversationId: string; kind: CallKind }) {
  return apiRequest<CallReply>("/v1/calls", { method: "POST", token, body: { conversation_id: conversationId, kind } });
}

export function apiGetCall(token: string, callId: string, signal?: AbortSignal) {
  return dedupedGet<CallReply>(route`/v1/calls/${callId}`, { token, signal }).then(traced);
}

export function apiAnswerCall(
  token: string,
  callId: string,
  answer: { videoEnabled?: boolean; invitationGeneration?: number },
) {
  const body = { video_enabled: answer.videoEnabled, invitation_generation: answer.invitationGeneration };
  return apiRequest<CallReply>(route`/v1/calls/${callId}/answer`, { method: "POST", token, body }).then(traced);
}

export function apiDeclineCall(token: string, callId: string, invitationGeneration?: number) {
  const body = { invitation_generation: invitationGeneration };
  return apiRequest<CallReply>(route`/v1/calls/${callId}/decline`, { method: "POST", token, body });
}

export function apiLeaveCall(token: string, callId: string) {
  const leaving = apiRequest<CallReply>(route`/v1/calls/${callId}/leave`, { method: "POST", token });
  return leaving.catch((error: unknown) => recoverEndedCall(token, callId, error));
}

export function apiInviteToCall(token: string, callId: string, userIds: readonly string[]) {
  const body = { user_ids: userIds };
  return apiRequest<CallReply>(route`/v1/calls/${callId}/participants`, { method: "POST", token, body });
}

export function apiSetCallParticipantMedia(token: string, callId: string, change: ParticipantMediaChange) {
  const body = participantMediaFields(change);
  const changing = apiRequest<CallReply>(route`/v1/calls/${callId}/participant`, { method: "PUT", token, body });
  return changing.catch((error: unknown) => recoverEndedCall(token, callId, error));
}

/** A key to the media room for the compact call window. */
export function apiSubscribeCallMini(token: string, callId: string) {
  return apiRequest<{ join_token: string }>(route`/v1/calls/${callId}/mini-subscription`, { method: "POST", token });
}

/** Telemetry is not worth a token renewal, nor a failure when nobody is signed in. */
export async function apiSendCallQualityEvents(events: readonly object[]): Promise<void> {
  const token = authRuntime()?.getAccessToken();
  if (!token || events.length === 0) return;
  await apiRequest("/v1/call-quality-events", {
    method: "POST",
    token,
    body: { version: 1, events: events.slice(0, MAX_QUALITY_EVENTS) },
    timeoutMs: 5000,
    retryOnUnauthorized: false,
  });
}

export function participantMediaFields({ microphoneMuted, cameraMuted, videoEnabled }: ParticipantMediaChange) {
  return { microphone_muted: microphoneMuted, camera_muted: cameraMuted, video_enabled: videoEnabled };
}

/** Both sides often hang up at the same moment. For the slower one that is no failure. */
async function recoverEndedCall(token: string, callId: string, refusal: unknown): Promise<CallReply> {
  if (!hasErrorStatus(refusal, 400) || !hasErrorCode(refusal, "invalid_call")) throw refusal;
  const reply = await apiRequest<CallReply>(route`/v1/calls/${callId}`, { token, headers: NO_CACHE }).catch(() => null);
  if (reply?.call?.id === callId && isEndedCallStatus(reply.call)) return reply;
  throw refusal;
}

function traced(reply: CallReply): CallReply {
  markTokenReady("direct", reply.call);
  return reply;
}
