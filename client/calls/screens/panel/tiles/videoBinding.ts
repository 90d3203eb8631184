import type { LocalVideoTrack, RemoteVideoTrack } from "livekit-client";
import { useMemo } from "react";
import { reportScreenFrame } from "../../../engine/diagnostics/diagnosticsRooms.ts";

export type VideoTrack = LocalVideoTrack | RemoteVideoTrack;

const PLAY_RETRY_MS = 250;

/** A silent picture may play without a gesture; sound goes through the audio sinks alone. */
export function attachTrackToVideo(track: VideoTrack, element: HTMLVideoElement): () => void {
  Object.assign(element, { autoplay: true, muted: true, defaultMuted: true, playsInline: true });
  element.setAttribute("webkit-playsinline", "true");
  track.attach(element);
  const media = track.mediaStreamTrack;
  if (media.readyState === "live") element.srcObject = new MediaStream([media]);

  const attached = new AbortController();
  const { signal } = attached;
  // A refusal is tried again at the next of these moments.
  const play = () => void element.play().catch(() => undefined);
  play();
  const retry = setTimeout(play, PLAY_RETRY_MS);
  element.addEventListener("loadedmetadata", play, { signal });
  element.addEventListener("canplay", play, { signal });

  if (track.source === "screen_share") reportShownFrames(track, element, signal);

  return () => {
    attached.abort();
    clearTimeout(retry);
    track.detach(element);
  };
}

function reportShownFrames(track: VideoTrack, element: HTMLVideoElement, signal: AbortSignal): void {
  if (!element.requestVideoFrameCallback) return;
  let request = element.requestVideoFrameCallback(function onFrame() {
    if (!document.hidden && element.getClientRects().length > 0) reportScreenFrame(track.mediaStreamTrack, track.sid);
    request = element.requestVideoFrameCallback(onFrame);
  });
  signal.addEventListener("abort", () => element.cancelVideoFrameCallback(request));
}

/** A ref for a video element. It binds anew when the track, or the media behind it, is another. */
export function useTrackVideoElement(track: VideoTrack | null) {
  const media = track?.mediaStreamTrack;
  return useMemo(() => {
    if (!track || !media) return undefined;
    return (element: HTMLVideoElement | null) => (element ? attachTrackToVideo(track, element) : undefined);
  }, [track, media]);
}
