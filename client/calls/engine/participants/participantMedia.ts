import {
  ConnectionQuality,
  type RemoteParticipant,
  type RemoteVideoTrack,
  Track,
  type TrackPublication,
} from "livekit-client";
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

/**
 * What has become of somebody whom the server lists and who is not in the room. "away": their own page has left it,
 * or never came. They have hung up, and the news is yet to come, or they may be back, say after a reload.
 */
export type Absence = "on the way" | "cut off" | "away";

const LOST_NOTE = "Связь прервалась";
const ABSENCE_NOTES: Record<Absence, string> = {
  "on the way": "Подключается…",
  "cut off": LOST_NOTE,
  away: "Не на связи",
};

/** `absence` is given once it lasts. */
export function absentParticipantMedia(endpoint: StageParticipant, absence?: Absence): ParticipantMediaState {
  return {
    ...NO_MEDIA,
    connectionState: absence ? "lost" : endpoint.state === "ringing" ? "ringing" : "idle",
    audioMuted: endpoint.microphone_muted === true,
    note: absence ? ABSENCE_NOTES[absence] : endpointStatusText(endpoint),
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
  const note = screenTrack ? "Показывает экран" : videoTrack ? "В звонке · видео" : plainNote;
  const isLost = participant.connectionQuality === ConnectionQuality.Lost;
  return {
    ...pickAudioTracks(publications),
    videoTrack,
    screenTrack,
    hasVideo: videoTrack !== null,
    cameraPublished: publications.some(isCameraVideoPublication),
    hasScreenShare: screenTrack !== null,
    screenPublished: publications.some(({ source }) => source === Track.Source.ScreenShare),
    connectionState: isLost ? "lost" : isRoomConnected || !endpoint ? "connected" : "connecting",
    note: isLost ? LOST_NOTE : note,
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
