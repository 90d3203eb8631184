export interface JustifiedRow<Item> {
  readonly items: readonly Item[];
  readonly height: number;
  readonly widths: readonly number[];
}

export const TILE_GAP = 6;
const MOST_STRETCH = 1.2;

export function clampedAspectRatio(ratio: number | undefined): number {
  return ratio === undefined ? 4 / 3 : Math.min(Math.max(ratio, 0.4), 3.5);
}

export function targetRowHeight(width: number): number {
  return width < 480 ? 132 : 190;
}

/** Rows that fill the width at a height near the target. Only the last one may be short. */
export function layoutJustifiedRows<Item>(
  items: readonly Item[],
  width: number,
  target: number,
  ratioOf: (item: Item) => number,
): JustifiedRow<Item>[] {
  const rows: JustifiedRow<Item>[] = [];
  let open: Item[] = [];
  let sum = 0;
  const fillingHeight = (count: number, ratios: number) => (width - TILE_GAP * (count - 1)) / ratios;

  function close(tallest: number) {
    const height = Math.min(tallest, fillingHeight(open.length, sum));
    rows.push({ items: open, height, widths: open.map((item) => ratioOf(item) * height) });
    open = [];
    sum = 0;
  }

  for (const item of width > 0 ? items : []) {
    const ratio = ratioOf(item);
    const withIt = fillingHeight(open.length + 1, sum + ratio);
    const isBetterWithout = open.length > 0 && fillingHeight(open.length, sum) - target < target - withIt;
    if (isBetterWithout) close(MOST_STRETCH * target);
    open.push(item);
    sum += ratio;
    if (fillingHeight(open.length, sum) <= target) close(MOST_STRETCH * target);
  }
  if (open.length > 0) close(target);
  return rows;
}
