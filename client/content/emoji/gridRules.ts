import type { EmojiCategory, EmojiEntry } from "../../records/emoji.ts";

/** A category's title, which has no emoji, or one line of its emoji. */
export interface GridRow {
  readonly category: EmojiCategory;
  readonly emojis: readonly EmojiEntry[];
}

export interface GridPlace {
  readonly row: number;
  readonly column: number;
}

export const FIRST_PLACE: GridPlace = { row: 1, column: 0 };

const PAGE_ROWS = 8;

export function gridRows(categories: readonly EmojiCategory[], columns: number): GridRow[] {
  const rows: GridRow[] = [];
  for (const category of categories) {
    rows.push({ category, emojis: [] });
    for (let start = 0; start < category.emojis.length; start += columns) {
      rows.push({ category, emojis: category.emojis.slice(start, start + columns) });
    }
  }
  return rows;
}

/** Where a key leads from a place; null for a key that does not move. Titles are passed over. */
export function placeForKey(rows: readonly GridRow[], from: GridPlace, key: string): GridPlace | null {
  const { row, column } = from;
  const lastRow = rows.length - 1;
  const lastColumnOf = (index: number) => (rows[index]?.emojis.length ?? 0) - 1;

  function moved(by: number, wantedColumn = column): GridPlace {
    const nearest = Math.min(Math.max(row + by, FIRST_PLACE.row), lastRow);
    const index = lastColumnOf(nearest) < 0 ? nearest + Math.sign(by) : nearest;
    return { row: index, column: Math.min(wantedColumn, lastColumnOf(index)) };
  }

  switch (key) {
    case "ArrowLeft":
      if (column > 0) return { row, column: column - 1 };
      return row > FIRST_PLACE.row ? moved(-1, Infinity) : from;
    case "ArrowRight":
      if (column < lastColumnOf(row)) return { row, column: column + 1 };
      return row < lastRow ? moved(1, 0) : from;
    case "ArrowUp":
      return moved(-1);
    case "ArrowDown":
      return moved(1);
    case "PageUp":
      return moved(-PAGE_ROWS);
    case "PageDown":
      return moved(PAGE_ROWS);
    case "Home":
      return FIRST_PLACE;
    case "End":
      return moved(rows.length, Infinity);
    default:
      return null;
  }
}
