import type { RemoteAudioTrack, RemoteVideoTrack } from "livekit-client";

/** What can be shown and played of one remote participant. */
export interface ParticipantMediaState {
  videoTrack: RemoteVideoTrack | null;
  screenTrack: RemoteVideoTrack | null;
  /** The voice. */
  audioTrack: RemoteAudioTrack | null;
  /** Everything to play, the sound of a shared screen included. */
  audioTracks: readonly RemoteAudioTrack[];
  /** One for each of `audioTracks`. */
  audioAttachmentKeys: readonly string[];
  connectionState: "idle" | "ringing" | "connecting" | "connected" | "ended";
  hasVideo: boolean;
  /** The camera is on, whether we receive it or not. */
  cameraPublished: boolean;
  hasAudio: boolean;
  audioMuted: boolean;
  hasScreenShare: boolean;
  /** A screen is being shown, whether we receive it or not. */
  screenPublished: boolean;
  note: string;
}

/** By media identity. */
export type ParticipantMediaMap = Readonly<Record<string, ParticipantMediaState>>;
