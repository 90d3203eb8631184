import type { Attachment } from "../../records/message.ts";
import { clampAspectRatio, isMediaAttachment, isUsableRatio, mediaMaxWidthPx } from "./mediaSize.ts";

export type AlbumLayoutKind = "single" | "pair" | "triple" | "quad" | "grid";

export interface MediaAlbum {
  readonly items: readonly Attachment[];
  readonly visibleItems: readonly Attachment[];
  readonly otherAttachments: readonly Attachment[];
  readonly overflowCount: number;
  readonly layout: AlbumLayoutKind;
}

/** Which of three items is featured: above the others when "wide", beside them when "tall". */
export interface TripleLayout {
  readonly direction: "wide" | "tall";
  readonly leadIndex: number;
}

const MOST_VISIBLE = 10;
const WIDE_RATIO = 1.3;
const TALL_RATIO = 0.78;
const KINDS: readonly AlbumLayoutKind[] = ["single", "single", "pair", "triple", "quad"];

export function albumLayout(attachments: readonly Attachment[] | undefined): MediaAlbum {
  const items = (attachments ?? []).filter(isMediaAttachment);
  const visibleItems = items.slice(0, MOST_VISIBLE);
  return {
    items,
    visibleItems,
    otherAttachments: (attachments ?? []).filter((attachment) => !isMediaAttachment(attachment)),
    overflowCount: items.length - visibleItems.length,
    layout: albumLayoutKind(visibleItems.length),
  };
}

export function albumLayoutKind(visibleCount: number): AlbumLayoutKind {
  return KINDS[visibleCount] ?? "grid";
}

export function clampAlbumAspectRatio(ratio: number | undefined): number {
  return Math.min(Math.max(clampAspectRatio(ratio), 0.65), 2.4);
}

export function pickTripleLayout(ratios: readonly (number | undefined)[]): TripleLayout {
  const three = [ratios[0], ratios[1], ratios[2]].map((ratio) => (isUsableRatio(ratio) ? ratio : 1));
  const widest = Math.max(...three);
  const narrowest = Math.min(...three);
  if (widest >= WIDE_RATIO) return { direction: "wide", leadIndex: three.indexOf(widest) };
  return { direction: "tall", leadIndex: narrowest <= TALL_RATIO ? three.indexOf(narrowest) : 0 };
}

/** The indices of the items, row by row: rows of three, under as many rows of two as it takes to fill them all. */
export function albumRows(count: number): number[][] {
  const rowCount = Math.ceil(count / 3);
  const shortRows = rowCount * 3 - count;
  const indices = Array.from({ length: count }, (_, index) => index);
  return Array.from({ length: rowCount }, (_, row) => indices.splice(0, row < shortRows ? 2 : 3));
}

/** A narrow picture stands in the middle of a bubble that is wide enough for its caption. */
export function mediaBubbleWidth(
  mediaWidth: number,
  textFollows: boolean,
  maxWidth = mediaMaxWidthPx,
  textWidth = maxWidth,
): { bubbleWidth: number; centersMedia: boolean } {
  const within = (width: number) => (width > 0 ? Math.min(width, maxWidth) : maxWidth);
  const bubbleWidth = textFollows ? Math.max(within(mediaWidth), within(textWidth)) : within(mediaWidth);
  return { bubbleWidth, centersMedia: within(mediaWidth) < bubbleWidth };
}
