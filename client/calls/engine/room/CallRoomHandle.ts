import type { LocalVideoTrack, RemoteVideoTrack, Room } from "livekit-client";
import type { ScreenShareLifecycleState } from "../../../../shared/desktop/callPresence.ts";
import type { Call } from "../../../records/call.ts";
import type { VideoEffect } from "../../../records/session.ts";
import type { AudioDeviceEntry, DeviceInventoryStatus } from "../devices/deviceListRules.ts";
import type { StageParticipant } from "../participants/callEndpoints.ts";
import type { ParticipantMediaMap } from "../participants/ParticipantMediaState.ts";

export type RoomConnectionState = "idle" | "connecting" | "connected" | "reconnecting" | "failed";

export interface ParticipantUpdate {
  microphoneMuted?: boolean;
  cameraMuted?: boolean;
  videoEnabled?: boolean;
}

/** What was on before the page was reloaded in a conference. */
export interface ResumeMediaRequest {
  key: string;
  microphoneMuted: boolean;
  videoEnabled: boolean;
}

export interface CallRoomInput {
  call: Call;
  currentUserId: string;
  currentDeviceId: string;
  /** Empty until the call configuration is there. */
  liveKitUrl: string;
  configurationPending?: boolean;
  configurationError?: string;
  /** The user wants to connect again, and there is no address to connect to. */
  onConfigurationRetry?: () => unknown;
  resumeMedia?: ResumeMediaRequest;
  onResumeMediaApplied?: (key: string) => void;
  visibleVideoIdentities?: readonly string[];
  /** False while nobody looks: no camera is received at all. */
  videoSubscriptionsEnabled?: boolean;
  videoEffect?: VideoEffect;
  videoBackgroundImageUrl?: string;
  videoEffectSupported?: boolean;
  /** Tells the server this device's media flags. Never awaited. */
  onUpdateParticipant: (update: ParticipantUpdate) => unknown;
}

export interface ConnectionFields {
  joined: boolean;
  annotationRoom: Room | null;
  selfParticipant: StageParticipant | null;
  remoteParticipants: readonly StageParticipant[];
  roomState: RoomConnectionState;
  /** Another tab has taken the call over. To the server both are one device, and it is still in the call. */
  isInOtherTab: boolean;
  /** May be the media library's own English: show it through `describeMediaError`. */
  mediaError: string;
  retryConnection: () => void;
}

export interface ParticipantFields {
  participantMedia: ParticipantMediaMap;
  /** The own identity comes first. */
  connectedParticipantIds: readonly string[];
  activeSpeakerIdentities: readonly string[];
}

export interface PresenterFields {
  screenShareParticipant: StageParticipant | null;
  screenShareTrack: LocalVideoTrack | RemoteVideoTrack | null;
}

export interface MicrophoneFields {
  /** What the room really carries, not what was asked for. */
  selfMicrophoneMuted: boolean;
  pendingMicrophoneMuted: boolean | null;
  setMicrophoneMuted: (muted: boolean) => void;
  selectedMicrophoneDeviceId: string;
  setMicrophoneDevice: (deviceId: string) => void;
}

export interface DeviceFields {
  microphoneDevices: readonly AudioDeviceEntry[];
  audioOutputDevices: readonly AudioDeviceEntry[];
  deviceInventoryStatus: DeviceInventoryStatus;
  refreshDevices: () => void;
  audioOutputSupported: boolean;
  selectedAudioOutputDeviceId: string;
  setAudioOutputDevice: (deviceId: string) => void;
}

export interface CameraFields {
  localVideoRef: (element: HTMLVideoElement | null) => void;
  localHasVideo: boolean;
  localVideoTrack: LocalVideoTrack | null;
  selfVideoEnabled: boolean;
  pendingVideoEnabled: boolean | null;
  setVideoEnabled: (enabled: boolean) => void;
}

export interface ScreenShareFields {
  /** Compared by identity: the same object for as long as the same capture is shown. */
  screenShareContinuity: object;
  isScreenSharing: boolean;
  screenShareLifecycleState: ScreenShareLifecycleState;
  screenShareRecovering: boolean;
  screenShareNeedsUserAction: boolean;
  canScreenShare: boolean;
  startScreenShare: () => Promise<void>;
  stopScreenShare: () => Promise<void>;
}

export interface PolicyFields {
  qualityNotice: string;
}

/** Operations keep their identity for the whole call; the handle and its values change only when something did. */
export interface CallRoomHandle
  extends
    ConnectionFields,
    ParticipantFields,
    PresenterFields,
    MicrophoneFields,
    DeviceFields,
    CameraFields,
    ScreenShareFields,
    PolicyFields {}
