// Everything here is in fractions of the source picture, before its rotation.
import type { Size } from "../../core/media/editGeometry.ts";
import type { Crop, Point } from "../../core/media/editRecipe.ts";

export interface CropPreset {
  label: string;
  /** Width to height in pixels, or one of the two marks below. */
  ratio: number;
}

const FREE = 0;
const OWN_PROPORTIONS = -1;
const MIN_SIDE = 0.01;

export const FREE_CROP: CropPreset = { label: "Свободно", ratio: FREE };

export const cropAspectPresets: readonly CropPreset[] = [
  FREE_CROP,
  { label: "Оригинал", ratio: OWN_PROPORTIONS },
  { label: "1:1", ratio: 1 },
  { label: "4:3", ratio: 4 / 3 },
  { label: "16:9", ratio: 16 / 9 },
];

/** Where the bounds contradict each other, the lower one wins. */
export function bounded(value: number, min = 0, max = 1): number {
  return Math.max(min, Math.min(max, value));
}

export function normalizeCrop(crop: Crop): Crop {
  const width = bounded(crop.width, MIN_SIDE);
  const height = bounded(crop.height, MIN_SIDE);
  return { x: bounded(crop.x, 0, 1 - width), y: bounded(crop.y, 0, 1 - height), width, height };
}

/** A preset's proportions as those of a crop; 0 when it is free. */
export function cropRatioOf(ratio: number, picture: Size): number {
  return ratio === OWN_PROPORTIONS ? 1 : (ratio * picture.height) / picture.width;
}

export function centeredAspectCrop(ratio: number, picture: Size): Crop {
  const proportions = cropRatioOf(ratio, picture) || 1;
  const [width, height] = [Math.min(1, proportions), Math.min(1, 1 / proportions)];
  return { x: (1 - width) / 2, y: (1 - height) / 2, width, height };
}

/** The frame between a fixed corner and the pointer. It stops at the picture's edge, and keeps a ratio while it does. */
export function cropFromDrag(anchor: Point, point: Point, ratio: number): Crop {
  const proportions = ratio > 0 ? bounded(ratio, 0.01, 100) : 0;
  const minWidth = Math.max(MIN_SIDE, MIN_SIDE * proportions);
  const across = span(bounded(anchor.x), point.x, minWidth);
  const down = span(bounded(anchor.y), point.y, proportions ? minWidth / proportions : MIN_SIDE);
  const width = proportions
    ? Math.min(Math.max(across.length, down.length * proportions), across.room, down.room * proportions)
    : across.length;
  const height = proportions ? width / proportions : down.length;
  return normalizeCrop({ x: across.startOf(width), y: down.startOf(height), width, height });
}

/** The corner opposite the one that a press takes hold of, if it takes one. */
export function fixedCornerFor(point: Point, { x, y, width, height }: Crop, reach: Size): Point | undefined {
  const [right, bottom] = [x + width, y + height];
  for (const [heldY, fixedY] of [
    [y, bottom],
    [bottom, y],
  ] as const) {
    for (const [heldX, fixedX] of [
      [x, right],
      [right, x],
    ] as const) {
      const isNear = Math.abs(point.x - heldX) <= reach.width && Math.abs(point.y - heldY) <= reach.height;
      if (isNear) return { x: fixedX, y: fixedY };
    }
  }
  return undefined;
}

export function isInsideCrop(point: Point, { x, y, width, height }: Crop): boolean {
  return point.x > x && point.x < x + width && point.y > y && point.y < y + height;
}

function span(anchor: number, point: number, min: number) {
  const forward = anchor < min || (point >= anchor && anchor <= 1 - min);
  const room = forward ? 1 - anchor : anchor;
  return {
    room,
    length: bounded(Math.abs(point - anchor), min, room),
    startOf: (length: number) => (forward ? anchor : anchor - length),
  };
}
