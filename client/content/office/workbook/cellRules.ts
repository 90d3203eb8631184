import type { PreviewCell, PreviewTile } from "../../../records/securePreview.ts";

export interface SheetCell {
  readonly row: number;
  readonly column: number;
  /** The first row and column after it, which for a merged range are further on. */
  readonly endRow: number;
  readonly endColumn: number;
  readonly styleId: number;
  readonly text: string;
}

export interface SheetRow {
  readonly row: number;
  /** The first row that none of its cells reaches. */
  readonly endRow: number;
  readonly cells: readonly SheetCell[];
}

const FONT_STACKS = new Map([
  ["calibri", 'Calibri, Carlito, "Segoe UI", Arial, sans-serif'],
  ["arial", 'Arial, "Liberation Sans", sans-serif'],
  ["segoe ui", '"Segoe UI", Arial, sans-serif'],
]);

/** The cells of these tiles in reading order, each once, and none that lies under a merged range. */
export function sheetRows(tiles: readonly PreviewTile[]): SheetRow[] {
  const allMerges = tiles.flatMap((tile) => tile.merges ?? []);
  const merges = new Map(allMerges.map((merge) => [`${merge.startRow} ${merge.startColumn}`, merge]));
  const cells = new Map<string, PreviewCell>();
  // An empty range is drawn too: it covers the lines inside it.
  for (const [place, merge] of merges)
    cells.set(place, { row: merge.startRow, column: merge.startColumn, styleId: -1 });
  for (const tile of tiles) for (const cell of tile.cells) cells.set(`${cell.row} ${cell.column}`, cell);

  const rows = Map.groupBy(cells.values(), ({ row }) => row);
  return [...rows.keys()]
    .toSorted((a, b) => a - b)
    .map((row) => {
      const crossing = allMerges.filter(({ startRow, endRow }) => startRow <= row && row <= endRow);
      const placed = (rows.get(row) ?? []).flatMap((cell): SheetCell[] => {
        const { column, styleId = 0 } = cell;
        const merge = crossing.find(({ startColumn, endColumn }) => startColumn <= column && column <= endColumn);
        if (merge && (merge.startRow !== row || merge.startColumn !== column)) return [];
        const [endRow, endColumn] = [(merge?.endRow ?? row) + 1, (merge?.endColumn ?? column) + 1];
        return [{ row, column, endRow, endColumn, styleId, text: cellDisplayText(cell) }];
      });
      const endRow = Math.max(row + 1, ...placed.map((cell) => cell.endRow));
      return { row, endRow, cells: placed.toSorted((a, b) => a.column - b.column) };
    });
}

export function cellDisplayText(cell: PreviewCell): string {
  if (typeof cell.display === "string") return cell.display;
  if (cell.type === "number") return String(cell.number ?? "");
  if (cell.type === "boolean") return cell.boolean ? "TRUE" : "FALSE";
  return cell.text ?? "";
}

export function cellFontStack(family = ""): string | undefined {
  const name = family.trim();
  if (!name) return undefined;
  return FONT_STACKS.get(name.toLowerCase()) ?? `"${name.replaceAll(/["\\]/g, "")}", Arial, sans-serif`;
}
