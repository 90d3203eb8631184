import type { Attachment } from "../../records/message.ts";

export interface MediaSize {
  readonly width: number;
  readonly height: number;
}

export const mediaMaxWidthPx = 420;
const mediaMinWidthPx = 180;
const mediaMaxHeightPx = 400;
/** The narrowest bubble in which text follows a single picture. */
export const mediaTextMinWidthPx = 315;

export function isMediaAttachment({ kind }: Attachment): boolean {
  return kind === "image" || kind === "video";
}

export function isUsableRatio(ratio: number | undefined): ratio is number {
  return ratio !== undefined && Number.isFinite(ratio) && ratio > 0;
}

/** Width over height, where the server has measured the picture. */
export function statedRatio({ width = 0, height = 0 }: Partial<MediaSize>): number | undefined {
  return isUsableRatio(width / height) ? width / height : undefined;
}

export function clampAspectRatio(ratio: number | undefined): number {
  return isUsableRatio(ratio) ? Math.min(Math.max(ratio, 0.08), 12) : 1;
}

/** The box of one picture. A very narrow picture gets a box that is wider than itself. */
export function fitMediaSize(ratio: number | undefined): MediaSize {
  const shape = clampAspectRatio(ratio);
  const width = Math.min(mediaMaxWidthPx, Math.max(mediaMinWidthPx, mediaMaxHeightPx * shape));
  return { width, height: Math.min(mediaMaxHeightPx, width / shape) };
}
