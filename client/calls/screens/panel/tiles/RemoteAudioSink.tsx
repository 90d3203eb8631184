import { type RemoteAudioTrack, TrackEvent } from "livekit-client";
import { memo, useEffect, useRef } from "react";
import { detachAudio, isLiveAudioTrack, trackAttachmentKey } from "../../../engine/participants/audioTracks.ts";
import type { ParticipantMediaState } from "../../../engine/participants/ParticipantMediaState.ts";

const PLAY_RETRY_MS = 300;

/** Plays all that one participant sends: their voice, and the sound of their shared screen. */
export const RemoteAudioSink = memo(function RemoteAudioSink(props: {
  mediaState: Pick<ParticipantMediaState, "audioTracks">;
  muted: boolean;
}) {
  return props.mediaState.audioTracks
    .filter(isLiveAudioTrack)
    .map((track) => <TrackAudio key={trackAttachmentKey(track)} track={track} muted={props.muted} />);
});

function TrackAudio({ track, muted }: { track: RemoteAudioTrack; muted: boolean }) {
  const ref = useRef<HTMLAudioElement>(null);
  useEffect(() => {
    const element = ref.current;
    if (!element) return;
    track.attach(element);
    let stopTrying = () => {};
    // In a large conference nearly everybody is silent, and an element that plays nothing costs as much as a voice.
    const follow = () => {
      stopTrying();
      if (track.isMuted) element.pause();
      else stopTrying = unlockMediaPlaybackOnGesture(element);
    };
    follow();
    track.on(TrackEvent.Muted, follow).on(TrackEvent.Unmuted, follow);
    return () => {
      track.off(TrackEvent.Muted, follow).off(TrackEvent.Unmuted, follow);
      stopTrying();
      detachAudio(track, element);
      element.srcObject = null;
    };
  }, [track]);

  // The media library unmutes an element when it attaches a track, and again when it resumes the room's sound.
  useEffect(() => {
    const element = ref.current;
    if (!element) return;
    const apply = () => {
      element.muted = muted;
    };
    apply();
    element.addEventListener("volumechange", apply);
    return () => element.removeEventListener("volumechange", apply);
  }, [track, muted]);

  return <audio ref={ref} autoPlay />;
}

/** A browser that refuses sound until the user has touched the page gets asked again when they do. */
export function unlockMediaPlaybackOnGesture(element: HTMLMediaElement): () => void {
  const trying = new AbortController();
  const { signal } = trying;
  const play = () => void element.play().then(stop, waitForGesture);
  const retry = setTimeout(play, PLAY_RETRY_MS);

  function waitForGesture() {
    for (const gesture of ["pointerdown", "keydown"]) addEventListener(gesture, play, { signal, capture: true });
  }
  function stop() {
    trying.abort();
    clearTimeout(retry);
  }

  play();
  return stop;
}
