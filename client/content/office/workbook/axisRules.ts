import type { PreviewAxisSize } from "../../../records/securePreview.ts";

/** The rows or the columns of a sheet, in pixels at the present zoom. */
export interface AxisLayout {
  readonly count: number;
  readonly total: number;
  size(index: number): number;
  /** Where it begins; `offset(count)` is the total. */
  offset(index: number): number;
  indexAt(position: number): number;
}

/** A stretch of an axis, in pixels. */
export interface AxisWindow {
  readonly start: number;
  readonly length: number;
}

export const MIN_COLUMN_WIDTH = 36;
export const MAX_COLUMN_WIDTH = 2000;
const MAX_GRID_LINES = 300;
const MAX_FROZEN_SHARE = 0.6;

export function effectiveZoom(zoom: number): number {
  return Number.isFinite(zoom) ? Math.max(zoom, 0.5) : 1;
}

export function clampColumnWidth(width: number): number {
  return Math.min(Math.max(width, MIN_COLUMN_WIDTH), MAX_COLUMN_WIDTH);
}

/** Costs as much as there are explicit sizes, however many rows there are. The last size given for an index wins. */
export function createAxisLayout(
  count: number,
  usual: number,
  sizes: readonly PreviewAxisSize[],
  zoom: number,
): AxisLayout {
  const scale = effectiveZoom(zoom);
  const explicit = new Map(sizes.map(({ index, size }) => [index, size]));
  const indexes = [...explicit.keys()].toSorted((a, b) => a - b);
  const surplus = [0];
  for (const index of indexes) surplus.push((surplus.at(-1) ?? 0) + (explicit.get(index) ?? usual) - usual);

  function offset(wanted: number): number {
    const index = Math.min(Math.max(wanted, 0), count);
    const explicitBefore = countWhile(indexes.length, (at) => (indexes[at] ?? 0) < index);
    return (index * usual + (surplus[explicitBefore] ?? 0)) * scale;
  }

  return {
    count,
    total: offset(count),
    size: (index) => (explicit.get(index) ?? usual) * scale,
    offset,
    indexAt: (position) => Math.max(countWhile(count, (index) => offset(index) <= position) - 1, 0),
  };
}

/** Frozen panes that would leave no room for the rest scroll with it. */
export function frozenCount(axis: AxisLayout, wanted: number | undefined, viewLength: number): number {
  const count = Math.min(wanted ?? 0, axis.count);
  return axis.offset(count) <= viewLength * MAX_FROZEN_SHARE ? count : 0;
}

/** Where the tiles begin that hold the window and the frozen part. A tile that is all hidden is not needed. */
export function tileStarts(
  axis: AxisLayout,
  { start, length }: AxisWindow,
  frozen: number,
  tileSize: number,
): number[] {
  if (axis.count === 0 || !(tileSize >= 1)) return [];
  const tileOf = (index: number) => Math.floor(index / tileSize);
  const tiles = [
    ...range(0, tileOf(frozen - 1)),
    ...range(tileOf(axis.indexAt(start)), tileOf(axis.indexAt(start + length))),
  ];
  return [...new Set(tiles)]
    .map((tile) => tile * tileSize)
    .filter((first) => axis.offset(first + tileSize) > axis.offset(first));
}

export function gridLineOffsets(axis: AxisLayout, { start, length }: AxisWindow): number[] {
  if (axis.count === 0) return [0];
  const first = Math.max(axis.indexAt(start) - 1, 0);
  const last = Math.min(axis.indexAt(start + length) + 2, axis.count);
  return last - first > MAX_GRID_LINES ? [] : [...new Set(range(first, last).map(axis.offset))];
}

export function visibleColumnIndexes(axis: AxisLayout, { start, length }: AxisWindow, frozen: number): number[] {
  const first = Math.max(axis.indexAt(start) - 1, frozen);
  const last = Math.min(axis.indexAt(start + length) + 1, axis.count - 1);
  return [...range(0, frozen - 1), ...range(first, last)].filter((index) => axis.size(index) > 0);
}

/** The scroll position one row or column on, or back. Positions on screen are rounded, hence the spare pixel. */
export function steppedOffset(axis: AxisLayout, position: number, by: 1 | -1): number {
  return axis.offset(by > 0 ? axis.indexAt(position + 1) + 1 : axis.indexAt(position - 1));
}

export function columnLetters(index: number): string {
  return index < 0 ? "" : columnLetters(Math.floor(index / 26) - 1) + String.fromCharCode(65 + (index % 26));
}

function range(first: number, last: number): number[] {
  return Array.from({ length: last - first + 1 }, (_, step) => first + step);
}

/** For how many of the first numbers from 0 it holds, by bisection. */
function countWhile(length: number, holds: (index: number) => boolean): number {
  let [low, high] = [0, length];
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (holds(middle)) low = middle + 1;
    else high = middle;
  }
  return low;
}
