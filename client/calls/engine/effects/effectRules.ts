import type { CallRoomInput } from "../room/CallRoomHandle.ts";

export type EffectSettings = Pick<CallRoomInput, "videoEffect" | "videoBackgroundImageUrl" | "videoEffectSupported">;

export type BackgroundEffectOptions =
  | { mode: "background-blur"; blurRadius: number }
  | { mode: "virtual-background"; imagePath: string };

/** None when the camera's picture goes out as it is. */
export function backgroundEffectOptions(settings: EffectSettings): BackgroundEffectOptions | null {
  const { videoEffect, videoBackgroundImageUrl: imagePath, videoEffectSupported } = settings;
  if (!videoEffectSupported) return null;
  if (videoEffect?.mode === "blur") return { mode: "background-blur", blurRadius: videoEffect.blur_radius };
  if (videoEffect?.mode === "virtual_background" && imagePath) return { mode: "virtual-background", imagePath };
  return null;
}

/** In a browser the picture's address carries the access token, and a renewed one is no other picture. */
export function isSameEffect(first: BackgroundEffectOptions, second: BackgroundEffectOptions | null): boolean {
  const keyOf = (effect: BackgroundEffectOptions | null) =>
    JSON.stringify(effect).replace(/([?&]access_token=)[^&#"]*/, "$1");
  return keyOf(first) === keyOf(second);
}
