import { type RemoteParticipant, type RemoteVideoTrack, Track, type TrackPublication } from "livekit-client";
import { pickAudioTracks } from "./audioTracks.ts";
import { endpointStatusText, type StageParticipant } from "./callEndpoints.ts";
import type { ParticipantMediaMap, ParticipantMediaState } from "./ParticipantMediaState.ts";
import {
  isCameraVideoPublication,
  isLiveCameraPublication,
  isLiveScreenSharePublication,
  isLiveVideoTrack,
} from "./videoTracks.ts";

const NO_MEDIA = {
  videoTrack: null,
  screenTrack: null,
  audioTrack: null,
  audioTracks: [],
  audioAttachmentKeys: [],
  hasVideo: false,
  cameraPublished: false,
  hasAudio: false,
  hasScreenShare: false,
  screenPublished: false,
};

/** Of somebody whom the server lists and who is not in the room. */
export function initialParticipantMedia(endpoint: StageParticipant): ParticipantMediaState {
  return {
    ...NO_MEDIA,
    connectionState: endpoint.state === "ringing" ? "ringing" : "idle",
    audioMuted: endpoint.microphone_muted === true,
    note: endpointStatusText(endpoint),
  };
}

export function endedParticipantMedia(held: ParticipantMediaState | undefined, note: string): ParticipantMediaState {
  return { ...NO_MEDIA, connectionState: "ended", audioMuted: held?.audioMuted ?? false, note };
}

/** `endpoint` is absent for somebody who is in the room before the server lists them. */
export function readParticipantMedia(
  participant: RemoteParticipant,
  around: { endpoint?: StageParticipant; held?: ParticipantMediaState; isVisible: boolean; isRoomConnected: boolean },
): ParticipantMediaState {
  const { endpoint, held, isVisible, isRoomConnected } = around;
  const publications = [...participant.trackPublications.values()];
  const screenTrack = videoOf(publications.find(isLiveScreenSharePublication));
  // While a camera is being published anew there is no publication at all, and the picture should not blink.
  const bridgesGap = endpoint && isVisible && !publications.some(isCameraKind) && isLiveVideoTrack(held?.videoTrack);
  const videoTrack = bridgesGap ? (held?.videoTrack ?? null) : videoOf(publications.find(isLiveCameraPublication));
  const plainNote = endpoint ? endpointStatusText(endpoint) : "В звонке";
  return {
    ...pickAudioTracks(publications, endpoint?.microphone_muted),
    videoTrack,
    screenTrack,
    hasVideo: videoTrack !== null,
    cameraPublished: publications.some(isCameraVideoPublication),
    hasScreenShare: screenTrack !== null,
    screenPublished: publications.some(({ source }) => source === Track.Source.ScreenShare),
    connectionState: isRoomConnected || !endpoint ? "connected" : "connecting",
    note: screenTrack ? "Показывает экран" : videoTrack ? "В звонке · видео" : plainNote,
  };
}

/** Drops those whom the server no longer lists, unless their media still arrives. */
export function reconcileParticipantMedia(
  media: ParticipantMediaMap,
  remoteList: readonly StageParticipant[],
): ParticipantMediaMap {
  const kept = Object.entries(media).filter(
    ([identity, { audioTrack, videoTrack, screenTrack, cameraPublished }]) =>
      audioTrack ||
      videoTrack ||
      screenTrack ||
      cameraPublished ||
      remoteList.some(({ livekit_identity }) => livekit_identity === identity),
  );
  return kept.length === Object.keys(media).length ? media : Object.fromEntries(kept);
}

export function sameParticipantMedia(a: ParticipantMediaState, b: ParticipantMediaState): boolean {
  return (Object.keys(a) as (keyof ParticipantMediaState)[]).every((field) => {
    const [left, right] = [a[field], b[field]];
    if (!Array.isArray(left) || !Array.isArray(right)) return left === right;
    return left.length === right.length && left.every((item, index) => item === right[index]);
  });
}

function isCameraKind({ kind, source }: TrackPublication): boolean {
  return kind === Track.Kind.Video && source !== Track.Source.ScreenShare;
}

export function videoOf(publication: TrackPublication | undefined): RemoteVideoTrack | null {
  return publication?.track?.kind === Track.Kind.Video ? (publication.track as RemoteVideoTrack) : null;
}
