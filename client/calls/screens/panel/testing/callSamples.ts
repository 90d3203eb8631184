import type { Call, CallEndpoint, CallParticipant } from "../../../../records/call.ts";
import type { ParticipantMediaState } from "../../../engine/participants/ParticipantMediaState.ts";
import type { CallRoomHandle } from "../../../engine/room/CallRoomHandle.ts";

export const ME = { currentUserId: "me", currentDeviceId: "pc" };

export function person(user_id: string, state: CallParticipant["state"] = "joined"): CallParticipant {
  return { user_id, display_name: user_id, state };
}

export function device(identity: string, fields: Partial<CallEndpoint> = {}): CallEndpoint {
  const [user_id = "", device_id = ""] = identity.split(":");
  return { user_id, device_id, livekit_identity: identity, display_name: user_id, state: "joined", ...fields };
}

/** A running call of the user and these others, each at one computer. */
export function callWith(others: readonly string[], fields: Partial<Call> = {}): Call {
  const users = ["me", ...others];
  return {
    id: "call",
    kind: "video",
    status: "active",
    created_by: "me",
    room_name: "room",
    max_participants: 5,
    current_device_state: "joined",
    participants: users.map((id) => person(id)),
    endpoints: users.map((id) => device(`${id}:pc`)),
    ...fields,
  };
}

export function media(fields: Partial<ParticipantMediaState> = {}): ParticipantMediaState {
  return {
    videoTrack: null,
    screenTrack: null,
    audioTrack: null,
    audioTracks: [],
    audioAttachmentKeys: [],
    connectionState: "connected",
    hasVideo: false,
    cameraPublished: false,
    hasAudio: false,
    audioMuted: false,
    hasScreenShare: false,
    screenPublished: false,
    note: "",
    ...fields,
  };
}

/** A room in which all of the call's devices are connected. */
export function roomOf(call: Call, fields: Partial<CallRoomHandle> = {}): CallRoomHandle {
  const nothing = async () => {};
  return {
    joined: true,
    annotationRoom: null,
    selfParticipant: null,
    remoteParticipants: [],
    roomState: "connected",
    isInOtherTab: false,
    mediaError: "",
    retryConnection: nothing,
    participantMedia: {},
    connectedParticipantIds: (call.endpoints ?? []).map(({ livekit_identity = "" }) => livekit_identity),
    activeSpeakerIdentities: [],
    screenShareParticipant: null,
    screenShareTrack: null,
    selfMicrophoneMuted: false,
    pendingMicrophoneMuted: null,
    setMicrophoneMuted: nothing,
    selectedMicrophoneDeviceId: "",
    setMicrophoneDevice: nothing,
    microphoneDevices: [],
    audioOutputDevices: [],
    deviceInventoryStatus: "ready",
    refreshDevices: nothing,
    audioOutputSupported: false,
    selectedAudioOutputDeviceId: "",
    setAudioOutputDevice: nothing,
    localVideoRef() {},
    localHasVideo: false,
    localVideoTrack: null,
    selfVideoEnabled: false,
    pendingVideoEnabled: null,
    setVideoEnabled: nothing,
    screenShareContinuity: {},
    isScreenSharing: false,
    screenShareLifecycleState: "idle",
    screenShareRecovering: false,
    screenShareNeedsUserAction: false,
    canScreenShare: true,
    startScreenShare: nothing,
    stopScreenShare: nothing,
    qualityNotice: "",
    ...fields,
  };
}
