import { readStoredJson, writeStored } from "../../../core/storage/webStorage.ts";
import type { Point } from "../../../look/overlays/placement.ts";

interface Size {
  width: number;
  height: number;
}

export const MINI_CALL_MARGIN = 16;
const POSITION_KEY = "velmo:web-call-mini-position";

export function readMiniCallPosition(): Point | null {
  const { x, y } = (readStoredJson(POSITION_KEY) ?? {}) as Point;
  return Number.isFinite(x) && Number.isFinite(y) ? { x, y } : null;
}

export function writeMiniCallPosition(position: Point): void {
  writeStored(POSITION_KEY, JSON.stringify(position));
}

/** On the right: above the composer and what one has just written, or in a low window under the header. */
export function defaultMiniCallPosition({ width, height }: Size): Point {
  return { x: width - 376, y: Math.max(height - 556, Math.min(72, height - 396)) };
}

export function clampMiniCallPosition({ x, y }: Point, viewport: Size, frame: Size): Point {
  const clamp = (place: number, free: number) => Math.max(MINI_CALL_MARGIN, Math.min(place, free - MINI_CALL_MARGIN));
  return { x: clamp(x, viewport.width - frame.width), y: clamp(y, viewport.height - frame.height) };
}
