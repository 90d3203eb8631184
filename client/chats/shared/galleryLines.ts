import type { SharedAttachment } from "./collectSharedContent.ts";
import { layoutJustifiedRows, targetRowHeight, TILE_GAP, type JustifiedRow } from "./justifiedRows.ts";
import type { MediaMonth } from "./mediaDates.ts";

type LineContent = { kind: "month" | "day"; label: string } | { kind: "row"; row: JustifiedRow<SharedAttachment> };

/** `day` is the place in `GalleryLayout.days`. Lines without a date count to the last day that has one. */
export type GalleryLine = LineContent & { key: string; top: number; height: number; day: number };

export interface GalleryDay {
  readonly label: string;
  readonly month: MediaMonth<SharedAttachment>;
  /** The first day of a month begins at the month's heading. */
  readonly top: number;
}

export interface GalleryLayout {
  readonly lines: readonly GalleryLine[];
  /** Those that one can jump to. */
  readonly days: readonly GalleryDay[];
  readonly height: number;
}

const MONTH_HEIGHT = 36;
const DAY_HEIGHT = 28;

/** The whole gallery as lines of known heights, so that any part of it can be drawn without the rest. */
export function layoutGallery(
  months: readonly MediaMonth<SharedAttachment>[],
  width: number,
  ratioOf: (item: SharedAttachment) => number,
): GalleryLayout {
  const lines: GalleryLine[] = [];
  const days: GalleryDay[] = [];
  let top = 0;

  function add(key: string, height: number, content: LineContent) {
    lines.push({ ...content, key, top, height, day: Math.max(days.length - 1, 0) });
    top += height;
  }

  for (const month of months) {
    for (const { key, label, items } of month.days) {
      if (month.year) days.push({ label, month, top });
      if (key === month.days[0]?.key) add(`month ${key}`, MONTH_HEIGHT, { kind: "month", label: month.label });
      add(`day ${key}`, DAY_HEIGHT, { kind: "day", label });
      for (const row of layoutJustifiedRows(items, width, targetRowHeight(width), ratioOf)) {
        add(`row ${row.items[0]?.id}`, Math.round(row.height) + TILE_GAP, { kind: "row", row });
      }
    }
  }
  return { lines, days, height: top };
}
