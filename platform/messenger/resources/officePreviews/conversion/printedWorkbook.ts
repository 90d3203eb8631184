/*
 * Turns a workbook into a flow for paper, with a heading and a ruled table for each sheet that has
 * rows. The row and column counts decide first whether there is a print view at all. Then the
 * sparse cells are spread over a full grid, with merges expressed as spans and continued cells.
 */
import type { PreviewCellStyle } from "../../../../../client/records/securePreview.ts";
import type { Block, Flow, TableCell } from "./flow.ts";
import type { Sheet, Workbook } from "./readWorkbook.ts";

const LANDSCAPE_A4 = { width: 842, height: 595, top: 36, right: 36, bottom: 36, left: 36 };
const MAX_PRINTED_ROWS = 300;
const MAX_PRINTED_COLUMNS = 14;
const POINTS_PER_PIXEL = 0.75;
const PRINT_SCALE = 0.85;

/** Each sheet as a table that fits the page's width. A workbook too large to read that way has no print view. */
export function printedWorkbook({ sheets, styles }: Workbook): Flow | undefined {
  const filled = sheets.filter(({ rowCount }) => rowCount > 0);
  const rows = filled.reduce((sum, { rowCount }) => sum + rowCount, 0);
  const isTooWide = filled.some(({ columnCount }) => columnCount > MAX_PRINTED_COLUMNS);
  // Rows are counted over all sheets together: two sheets of 150 pass, 150 and 151 do not.
  if (rows === 0 || rows > MAX_PRINTED_ROWS || isTooWide) return undefined;
  return { page: LANDSCAPE_A4, blocks: filled.flatMap((sheet) => printedSheet(sheet, styles)) };
}

function printedSheet(sheet: Sheet, styles: PreviewCellStyle[]): Block[] {
  const { name, rowCount, columnCount } = sheet;
  const cells = new Map(sheet.cells.map((cell) => [`${cell.row} ${cell.column}`, cell]));
  const widths = new Map(sheet.columnWidths.map(({ index, size }) => [index, size]));

  function printedCell(row: number, column: number): TableCell[] {
    const merge = sheet.merges.find(
      (one) => row >= one.startRow && row <= one.endRow && column >= one.startColumn && column <= one.endColumn,
    );
    // The span of the merge's first column covers these places. For B2:C3, B2 and B3 each span two
    // columns, B3 continues B2, and C2 and C3 give nothing.
    if (merge && column > merge.startColumn) return [];
    const cell = cells.get(`${row} ${column}`);
    const look = cell && styles[cell.styleId];
    // A cell without a size gets 11 * 0.85 = 9.35 points.
    const size = (look?.fontSize ?? 11) * PRINT_SCALE;
    const style = { size, bold: look?.bold, italic: look?.italic, colour: look?.textColor };
    const inlines = [{ kind: "text" as const, text: cell?.display ?? "", style }];
    return [
      {
        blocks: [{ kind: "paragraph", inlines, style, align: look?.horizontalAlign }],
        span: merge ? merge.endColumn - column + 1 : 1,
        fill: look?.backgroundColor,
        continues: merge && row > merge.startRow,
      },
    ];
  }

  const style = { size: 14, bold: true };
  // A hidden column stays in the grid with width 0, since only a missing width takes the default;
  // spans therefore still count correctly.
  const columns = [...Array(columnCount).keys()];
  return [
    { kind: "paragraph", inlines: [{ kind: "text", text: name, style }], style, after: 8, startsPage: true },
    {
      kind: "table",
      ruled: true,
      columns: columns.map((column) => (widths.get(column) ?? sheet.defaultColumnWidth) * POINTS_PER_PIXEL),
      rows: Array.from({ length: rowCount }, (_, row) => columns.flatMap((column) => printedCell(row, column))),
    },
  ];
}
