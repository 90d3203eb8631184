import { asRecord, clamp, isFiniteNumber } from "../untrusted.ts";
import type { VideoPlayerPayload } from "./bridge.ts";

/** Whatever is missing or out of range gets a value that a video element accepts. */
export function normalizeVideoPlayerPayload(value?: unknown): VideoPlayerPayload {
  const { url, filename, currentTime, muted, volume, playbackRate } = asRecord(value);
  return {
    url: typeof url === "string" ? url : "",
    filename: typeof filename === "string" ? filename : "",
    currentTime: isFiniteNumber(currentTime) ? Math.max(0, currentTime) : 0,
    muted: muted === true,
    volume: isFiniteNumber(volume) ? clamp(volume, 0, 1) : 1,
    playbackRate: isFiniteNumber(playbackRate) && playbackRate > 0 ? clamp(playbackRate, 0.25, 4) : 1,
  };
}
