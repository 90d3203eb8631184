import { type RemoteAudioTrack, Track, TrackEvent, type TrackPublication } from "livekit-client";
import type { ParticipantMediaState } from "./ParticipantMediaState.ts";

type ParticipantAudio = Pick<
  ParticipantMediaState,
  "audioTrack" | "audioTracks" | "audioAttachmentKeys" | "hasAudio" | "audioMuted"
>;

/** A track object outlives its media, and may get new media later: the mark names the one that ended. */
const endedTrackMarks = new WeakMap<Track, MediaStreamTrack>();
const mediaNumbers = new WeakMap<MediaStreamTrack, number>();
let lastMediaNumber = 0;

export function onAudioTrackEnded(track: Track, callback: () => void): () => void {
  const media = track.mediaStreamTrack;
  const ended = () => {
    endedTrackMarks.set(track, media);
    callback();
  };
  track.on(TrackEvent.Ended, ended);
  media.addEventListener("ended", ended);
  return () => {
    track.off(TrackEvent.Ended, ended);
    media.removeEventListener("ended", ended);
  };
}

export function isLiveAudioTrack(track: Track | null | undefined): track is RemoteAudioTrack {
  if (track?.kind !== Track.Kind.Audio) return false;
  return track.mediaStreamTrack.readyState === "live" && endedTrackMarks.get(track) !== track.mediaStreamTrack;
}

/** For the clean-up of a view: the media library keeps a last element for reuse, and with it all that is around it. */
export function detachAudio(track: RemoteAudioTrack, element: HTMLAudioElement): void {
  track.detach(element);
  if (!element.isConnected) element.remove();
}

/** Changes exactly when the audio element has to be made anew. */
export function trackAttachmentKey({ sid, mediaStreamTrack }: Track): string {
  if (!mediaNumbers.has(mediaStreamTrack)) mediaNumbers.set(mediaStreamTrack, ++lastMediaNumber);
  return `${sid ?? ""}:${mediaStreamTrack.id}:${mediaNumbers.get(mediaStreamTrack)}`;
}

export function pickAudioTracks(publications: readonly TrackPublication[], serverMuted?: boolean): ParticipantAudio {
  const audio = publications.filter(({ kind }) => kind === Track.Kind.Audio);
  const microphones = audio.filter(({ source }) => source === Track.Source.Microphone);
  const voice =
    microphones.length > 0 ? microphones : audio.filter(({ source }) => source !== Track.Source.ScreenShareAudio);
  const audioTracks = audio.map(({ track }) => track).filter(isLiveAudioTrack);
  const audioTrack = voice.map(({ track }) => track).find(isLiveAudioTrack) ?? null;
  return {
    audioTrack,
    audioTracks,
    audioAttachmentKeys: audioTracks.map(trackAttachmentKey),
    hasAudio: audioTrack !== null,
    audioMuted: voice.length > 0 ? voice.every(({ isMuted }) => isMuted) : serverMuted === true,
  };
}
