import type { MediaPolicyMode } from "../diagnostics/diagnosticsPolicy.ts";

/** From the best to the worst. */
export const mediaPolicyLevels = ["normal", "reduced", "minimal", "audio_only"] as const;

export type MediaPolicyLevel = (typeof mediaPolicyLevels)[number];

export const mediaLinks = ["uplink", "downlink"] as const;

export type MediaLink = (typeof mediaLinks)[number];

/** Only in the mode "enforce" do the levels touch any media. */
export interface MediaPolicyState {
  readonly mode: MediaPolicyMode;
  readonly uplink: MediaPolicyLevel;
  readonly downlink: MediaPolicyLevel;
  /** Those still at the level that every call starts with, which says nothing about the line. */
  readonly untried?: readonly MediaLink[];
}

export interface VideoCap {
  width: number;
  height: number;
  frameRate: number;
}

export const defaultMediaPolicy: MediaPolicyState = { mode: "off", uplink: "normal", downlink: "normal" };

export function maxCameraSubscriptions(state: MediaPolicyState, screenShareActive: boolean): number {
  const { mode, downlink, untried } = state;
  if (mode !== "enforce") return Infinity;
  // Caution makes the pictures small, but takes nobody out of a direct call.
  if (untried?.includes("downlink")) return 4;
  return { normal: screenShareActive ? 4 : 9, reduced: 2, minimal: 1, audio_only: 0 }[downlink];
}

export function mediaPolicyNotice(state: MediaPolicyState): string {
  const { mode, uplink, downlink, untried } = state;
  if (mode !== "enforce") return "";
  if (uplink === "audio_only" || downlink === "audio_only")
    return "Слабая сеть: видео и показ экрана временно приостановлены для сохранения звука.";
  const isLowered = mediaLinks.some((link) => state[link] !== "normal" && !untried?.includes(link));
  return isLowered ? "Качество видео временно снижено для сохранения звука." : "";
}

/** A screen gives up its frames and keeps its pixels, since its text must stay legible. */
export function videoCapOf(level: "reduced" | "minimal", isScreen: boolean): VideoCap {
  if (isScreen) return { width: 1280, height: 720, frameRate: 5 };
  return level === "reduced" ? { width: 640, height: 360, frameRate: 15 } : { width: 320, height: 180, frameRate: 10 };
}

/** Never asks for more than the track was opened with. */
export function capTrackConstraints(constraints: MediaTrackConstraints, cap: VideoCap): MediaTrackConstraints {
  const capped = { ...constraints };
  for (const measure of ["width", "height", "frameRate"] as const) {
    const held = constraints[measure];
    const asked = typeof held === "number" ? held : (held?.max ?? held?.exact ?? held?.ideal ?? 0);
    const value = asked > 0 ? Math.min(asked, cap[measure]) : cap[measure];
    capped[measure] = { ideal: value, max: value };
  }
  return capped;
}
