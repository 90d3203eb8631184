import type {
  Call,
  CallDeviceState,
  CallEndpoint,
  CallHistoryEntry,
  CallParticipant,
} from "../../../../client/records/call.ts";
import { photoAddress } from "../../accounts/photos.ts";
import { displayName, personRecord } from "../../accounts/users.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";
import { timeText } from "../../timeText.ts";
import {
  type CallDevice,
  type Endpoint,
  identityOf,
  joinedEndpoint,
  joinedEndpoints,
  MAX_PARTICIPANTS,
  type MediaRoom,
  type Participant,
  roomOf,
  type StoredCall,
} from "./storedCall.ts";

export const COMPACT_WINDOW_SUFFIX = ":desktop-mini";

/** The call as one device has it. Only a device that is in the call gets a key to its room. */
export function callRecord(messenger: Messenger, call: StoredCall, viewer: CallDevice): Call {
  const own = joinedEndpoint(call, viewer);
  return {
    id: call.id,
    origin_conversation_id: originFor(call, viewer.user),
    room_id: roomOf(call),
    room_name: roomOf(call),
    transport: "livekit-sfu",
    media_backend: "livekit",
    max_participants: MAX_PARTICIPANTS,
    kind: call.kind,
    status: call.status,
    created_by: call.createdBy.user.id,
    initiated_by_current_device: identityOf(call.createdBy) === identityOf(viewer),
    created_at: timeText(call.createdAt),
    answered_at: timeText(call.answeredAt),
    ended_at: timeText(call.endedAt),
    join_token: own ? joinToken(messenger, call, own) : "",
    current_device_state: deviceState(call, viewer),
    participants: [...call.participants.values()].map((participant) => participantRecord(call, participant)),
    endpoints: [...call.endpoints.values()].map((endpoint) => endpointRecord(call, endpoint, viewer)),
  };
}

export function historyEntry(call: StoredCall, viewer: User): CallHistoryEntry {
  const others = [...call.participants.values()].filter(({ user }) => user !== viewer);
  const names = others.map(({ user }) => displayName(user));
  return {
    call_id: call.id,
    origin_conversation_id: originFor(call, viewer),
    kind: call.kind,
    // Whoever was called has missed what the caller gave up.
    status: call.participants.get(viewer.id)?.state === "missed" ? "missed" : call.status,
    title: names.slice(0, 2).join(", "),
    started_at: timeText(call.createdAt),
    answered_at: timeText(call.answeredAt),
    ended_at: timeText(call.endedAt),
    participant_count: call.participants.size,
  };
}

export function joinToken(messenger: Messenger, room: MediaRoom, endpoint: Endpoint, forCompactWindow = false) {
  return messenger.media.token({
    room: roomOf(room),
    identity: identityOf(endpoint) + (forCompactWindow ? COMPACT_WINDOW_SUFFIX : ""),
    name: displayName(endpoint.user),
    avatarUrl: photoAddress("users", endpoint.user),
    since: endpoint.joinedAt,
    receivesOnly: forCompactWindow,
  });
}

/** Someone who was added later has no part in the chat where the call began. */
function originFor({ conversationId }: StoredCall, viewer: User): string | undefined {
  return viewer.conversationIds.has(conversationId) ? conversationId : undefined;
}

function deviceState(call: StoredCall, device: CallDevice): CallDeviceState {
  const state = call.participants.get(device.user.id)?.state;
  if (joinedEndpoint(call, device)) return "joined";
  if (state === "ringing") return "ringing";
  return state === "joined" && !call.endpoints.has(identityOf(device)) ? "can_join" : "left";
}

function participantRecord(call: StoredCall, participant: Participant): CallParticipant {
  const devices = joinedEndpoints(call).filter(({ user }) => user === participant.user);
  const hasVideo = devices.some(({ videoEnabled }) => videoEnabled);
  return {
    ...memberFields(call, participant),
    state: participant.state,
    invitation_generation: participant.generation,
    video_enabled: hasVideo,
    camera_muted: !hasVideo,
    microphone_muted: devices.length > 0 && devices.every(({ microphoneMuted }) => microphoneMuted),
  };
}

export function endpointRecord(room: MediaRoom, endpoint: Endpoint, viewer: CallDevice): CallEndpoint {
  const { user, deviceId, videoEnabled, microphoneMuted } = endpoint;
  const isJoined = endpoint.leftAt === undefined;
  return {
    ...memberFields(room, endpoint),
    device_id: deviceId,
    platform: user.devices.get(deviceId)?.platform,
    livekit_identity: identityOf(endpoint),
    endpoint_label: endpointLabel(room, endpoint),
    state: isJoined ? "joined" : "left",
    video_enabled: videoEnabled,
    camera_muted: !videoEnabled,
    microphone_muted: microphoneMuted,
    publishing_audio: isJoined && !microphoneMuted,
    publishing_video: isJoined && videoEnabled,
    is_current_device: identityOf(endpoint) === identityOf(viewer),
  };
}

/** A person's further devices are numbered, so that their tiles can be told apart. */
function endpointLabel(room: MediaRoom, endpoint: Endpoint): string {
  const place = joinedEndpoints(room)
    .filter(({ user }) => user === endpoint.user)
    .indexOf(endpoint);
  return displayName(endpoint.user) + (place > 0 ? ` (${place + 1})` : "");
}

function memberFields({ id: call_id }: MediaRoom, { user, joinedAt, leftAt }: Participant | Endpoint) {
  const { user_id, display_name, phone_hint, avatar_url, avatar_version } = personRecord(user);
  // Clients lay a snapshot over the one before, so a time that no longer holds has to be named as empty.
  const times = { joined_at: timeText(joinedAt) ?? "", left_at: timeText(leftAt) ?? "" };
  return { call_id, user_id, display_name, phone_hint, avatar_url, avatar_version, ...times };
}
