import type { Call, CallEndpoint, CallMember, CallParticipant, InvitationResolution } from "../../records/call.ts";
import { isEndedCallStatus } from "../../records/call.ts";

/** What this device has chosen, and the server may not have heard yet. */
export interface LocalCallMedia {
  videoEnabled?: boolean;
  microphoneMuted?: boolean;
  joined?: boolean;
}

export function applyLocalCallMedia(
  call: Call,
  local: LocalCallMedia | undefined,
  userId: string,
  deviceId: string,
): Call {
  if (!local) return call;
  const { videoEnabled, microphoneMuted } = local;
  const joinedHere = local.joined === true && !isEndedCallStatus(call) && call.current_device_state !== "left";
  const choices = {
    ...(videoEnabled !== undefined && { video_enabled: videoEnabled, camera_muted: !videoEnabled }),
    ...(microphoneMuted !== undefined && { microphone_muted: microphoneMuted }),
  };
  const isOwn = (endpoint: CallEndpoint) => endpoint.user_id === userId && endpoint.device_id === deviceId;
  const ownEndpoint = (endpoint: CallEndpoint): CallEndpoint => ({
    ...endpoint,
    ...choices,
    is_current_device: true,
    ...(joinedHere && endpoint.state !== "left" && { state: "joined" }),
  });
  return {
    ...call,
    ...(joinedHere && { current_device_state: "joined" }),
    participants: call.participants.map((one) => (one.user_id === userId ? { ...one, ...choices } : one)),
    ...(call.endpoints && {
      endpoints: call.endpoints.map((one) => (isOwn(one) ? ownEndpoint(one) : one)),
    }),
  };
}

/** Keeps this device's part in a running call when a snapshot is silent about it, or lags behind. */
export function mergeCall(stored: Call | undefined, incoming: Call): Call {
  const tokenGiven = incoming.join_token !== undefined;
  const stateGiven = incoming.current_device_state !== undefined;
  const spokeOfDevice = tokenGiven || stateGiven || listsThisDevice(incoming);
  const wasIn = stored !== undefined && wasInCall(stored);
  const lags = !stateGiven || incoming.current_device_state === "ringing";
  const staleSilence = wasIn && lags && !incoming.join_token && !isEndedCallStatus(incoming);
  const keep = wasIn && (!spokeOfDevice || staleSilence) && !isEndedCallStatus(stored);
  const keepsToken = tokenGiven ? staleSilence : keep;
  const keepsState = stateGiven ? staleSilence : keep;
  return {
    ...stored,
    ...incoming,
    participants: mergeCallParticipants(stored?.participants, incoming.participants),
    endpoints: mergeCallEndpoints(stored?.endpoints, incoming.endpoints),
    join_token: (keepsToken ? stored : incoming)?.join_token ?? "",
    current_device_state: (keepsState ? stored : incoming)?.current_device_state,
    room_name: incoming.room_name || stored?.room_name,
    media_backend: incoming.media_backend || stored?.media_backend,
  };
}

export function mergeCallParticipants(stored: CallParticipant[] = [], incoming: CallParticipant[]): CallParticipant[] {
  return mergeMembers(stored, incoming, ({ user_id }) => user_id);
}

export function mergeCallEndpoints(stored?: CallEndpoint[], incoming?: CallEndpoint[]): CallEndpoint[] | undefined {
  return incoming ? mergeMembers(stored ?? [], incoming, (one) => `${one.user_id}:${one.device_id}`) : stored;
}

export function withInvitationResolved(call: Call, resolution: InvitationResolution): Call {
  const own = call.participants.find(({ user_id }) => user_id === resolution.recipient_user_id);
  if ((own?.invitation_generation ?? 1) > (resolution.invitation_generation || 1)) return call;
  const isHere = call.current_device_state === "joined" || Boolean(call.join_token);
  const { reason } = resolution;
  const state = reason === "answered" ? "joined" : reason === "missed" ? "missed" : "declined";
  return {
    ...call,
    status: reason === "answered" && call.status === "ringing" ? "active" : call.status,
    current_device_state: isHere ? call.current_device_state : "can_join",
    participants: call.participants.map((one) => (one === own ? { ...one, state } : one)),
  };
}

function wasInCall(call: Call): boolean {
  if (call.current_device_state === undefined) return Boolean(call.join_token);
  return call.current_device_state === "joined" && (Boolean(call.join_token) || listsThisDevice(call));
}

function listsThisDevice({ endpoints = [] }: Call): boolean {
  return endpoints.some((endpoint) => endpoint.is_current_device);
}

function mergeMembers<Member extends CallMember>(
  stored: Member[],
  incoming: Member[],
  keyOf: (member: Member) => string,
): Member[] {
  const unmentioned = new Map(stored.map((member) => [keyOf(member), member]));
  const merged = incoming.map((member) => {
    const held = unmentioned.get(keyOf(member));
    unmentioned.delete(keyOf(member));
    return {
      ...held,
      ...member,
      avatar_url: member.avatar_url || held?.avatar_url,
      avatar_version: member.avatar_version || held?.avatar_version,
    };
  });
  return [...merged, ...unmentioned.values()];
}
