/*
 * Cuts a sheet into tiles of 50 rows by 20 columns, so that a reader can fetch just the part in
 * view. Cells go into their tiles first; the merges follow, because each looks up its starting
 * cell among those already laid there. The result is an outline without cells, the tiles as
 * finished JSON, and three lists for the search.
 */
import type { PreviewTile } from "../../../../../client/records/securePreview.ts";
import { Rejected, searchForm, tileKey, TOO_LARGE, type CopiedSheet } from "../safeCopy.ts";
import type { Sheet } from "./readWorkbook.ts";

const TILE_ROWS = 50;
const TILE_COLUMNS = 20;
/** So that a small table lies on a sheet that fills the window. */
const LEAST_ROWS = 40;
const LEAST_COLUMNS = 18;
const MAX_MERGE_ENTRIES = 500_000;

export function cutIntoTiles({ cells, merges, ...sheet }: Sheet): CopiedSheet {
  const rowCount = Math.max(sheet.rowCount, LEAST_ROWS);
  const columnCount = Math.max(sheet.columnCount, LEAST_COLUMNS);
  const tiles = new Map<string, Required<PreviewTile>>();

  function tileAt(row: number, column: number): Required<PreviewTile> {
    // A tile is known by its first row and column: the cell at (70, 25) lies in the tile at (50,
    // 20).
    const key = tileKey(row - (row % TILE_ROWS), column - (column % TILE_COLUMNS));
    const tile = tiles.get(key) ?? { cells: [], merges: [] };
    tiles.set(key, tile);
    return tile;
  }

  const shown = cells.filter(({ row, column }) => row < rowCount && column < columnCount);
  for (const cell of shown) tileAt(cell.row, cell.column).cells.push(cell);

  // Every tile that a merged range touches brings the range and its cell: the tile of its start may be out of view.
  let mergeEntries = 0;
  for (const { startRow, startColumn, ...end } of merges) {
    const endRow = Math.min(end.endRow, rowCount - 1);
    const endColumn = Math.min(end.endColumn, columnCount - 1);
    const home = tileAt(startRow, startColumn);
    const cell = home.cells.find(({ row, column }) => row === startRow && column === startColumn);
    for (let row = startRow - (startRow % TILE_ROWS); row <= endRow; row += TILE_ROWS) {
      for (let column = startColumn - (startColumn % TILE_COLUMNS); column <= endColumn; column += TILE_COLUMNS) {
        // Counts pairs of merge and tile over the whole sheet, since a few huge ranges could
        // otherwise fill the memory with entries.
        if (++mergeEntries > MAX_MERGE_ENTRIES) throw new Rejected(TOO_LARGE);
        const tile = tileAt(row, column);
        tile.merges.push({ startRow, startColumn, endRow, endColumn });
        if (cell && tile !== home) tile.cells.push(cell);
      }
    }
  }

  // The texts, rows and columns share one index per cell. They come from the shown cells and not
  // from the tiles, where the cell of a merge can stand several times.
  return {
    outline: {
      ...sheet,
      rowCount,
      columnCount,
      tileRows: TILE_ROWS,
      tileColumns: TILE_COLUMNS,
      rowHeights: sheet.rowHeights.filter(({ index, size }) => index < rowCount && size !== sheet.defaultRowHeight),
      columnWidths: sheet.columnWidths.filter(({ index }) => index < columnCount),
    },
    tiles: new Map(Array.from(tiles, ([key, tile]) => [key, JSON.stringify(tile)])),
    texts: shown.map(({ display }) => searchForm(display)),
    rows: shown.map(({ row }) => row),
    columns: shown.map(({ column }) => column),
  };
}
