import type { RemoteAudioTrack, RemoteParticipant, RemoteVideoTrack } from "livekit-client";
import { asRecord, asText } from "../../../shared/untrusted.ts";
import { pickAudioTracks } from "../../calls/engine/participants/audioTracks.ts";
import { isLiveCameraPublication, isLiveScreenSharePublication } from "../../calls/engine/participants/videoTracks.ts";
import { absoluteApiUrl } from "../../core/media/mediaUrl.ts";

export interface RecordingParticipant {
  readonly identity: string;
  readonly name: string;
  readonly avatarUrl: string;
  readonly cameraTrack: RemoteVideoTrack | null;
  readonly screenTrack: RemoteVideoTrack | null;
  /** The id under which the screen is published. */
  readonly screenSource: string;
  readonly audioTracks: readonly RemoteAudioTrack[];
  readonly microphoneMuted: boolean;
  readonly speaking: boolean;
}

/** Everything that the recorder shows and plays of one participant. */
export function recordingParticipant(participant: RemoteParticipant): RecordingParticipant {
  const { identity, name, metadata, isSpeaking, trackPublications } = participant;
  const publications = [...trackPublications.values()];
  const screen = publications.find(isLiveScreenSharePublication);
  const { audioTracks, hasAudio, audioMuted } = pickAudioTracks(publications);
  return {
    identity,
    name: name || identity,
    avatarUrl: avatarOf(metadata),
    cameraTrack: (publications.find(isLiveCameraPublication)?.track as RemoteVideoTrack | undefined) ?? null,
    screenTrack: (screen?.track as RemoteVideoTrack | undefined) ?? null,
    screenSource: screen?.trackSid ?? "",
    audioTracks,
    microphoneMuted: !hasAudio || audioMuted,
    speaking: isSpeaking,
  };
}

function avatarOf(metadata: string | undefined): string {
  try {
    return absoluteApiUrl(asText(asRecord(JSON.parse(metadata ?? "")).avatar_url)) ?? "";
  } catch {
    return "";
  }
}
