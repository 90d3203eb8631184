import { mediaUrl } from "../../../core/media/mediaUrl.ts";
import type { VideoBackground } from "../../../records/session.ts";
import { type StandardVideoBackground, standardVideoBackgrounds } from "./standardVideoBackgrounds.ts";

export function standardVideoBackgroundById(id: string): StandardVideoBackground {
  return standardVideoBackgrounds.find((standard) => standard.id === id.trim()) ?? standardVideoBackgrounds[0];
}

/** Black for a background that no longer exists: it may have been deleted on another device. */
export function resolveVideoBackgroundImageUrl(id: string, own: readonly VideoBackground[], token: string): string {
  const standard = standardVideoBackgroundById(id);
  if (standard.id === id.trim()) return standard.image;
  return mediaUrl(own.find((background) => background.id === id)?.asset_url, token) ?? standard.image;
}
