import { memo, type CSSProperties } from "react";
import { classNames } from "../../../look/classNames.ts";
import type { PreviewCellStyle } from "../../../records/securePreview.ts";
import { isHit } from "../search/searchRules.ts";
import { gridLineOffsets, type AxisLayout, type AxisWindow } from "./axisRules.ts";
import { cellFontStack, type SheetCell, type SheetRow } from "./cellRules.ts";

/** All that every cell depends on. It stays the same object while the sheet scrolls. */
export interface SheetLook {
  readonly rows: AxisLayout;
  readonly columns: AxisLayout;
  readonly frozenColumns: number;
  readonly styles: ReadonlyMap<number, PreviewCellStyle>;
  readonly zoom: number;
  readonly query: string;
}

interface SheetPaneProps {
  className?: string;
  look: SheetLook;
  height: number;
  rowWindow: AxisWindow;
  columnWindow: AxisWindow;
  shownRows: SheetRow[];
  activeCell: { row: number; column: number } | undefined;
}

interface RowProps extends Pick<SheetRow, "row" | "cells"> {
  look: SheetLook;
  activeColumn: number;
}

interface CellProps {
  cell: SheetCell;
  look: SheetLook;
  /** The first column that a long text may not run into. */
  freeUntil: number;
  isActive: boolean;
}

const PIXELS_PER_POINT = 4 / 3;
const DEFAULT_FONT_SIZE = 11;
const VERTICAL_PLACES = { top: "start", center: "safe center", bottom: "safe end" };

/** The frozen rows of a sheet, or all the others. */
export function SheetPane({ className, look, height, rowWindow, columnWindow, shownRows, activeCell }: SheetPaneProps) {
  const { rows, columns, frozenColumns } = look;
  const frozenWidth = columns.offset(frozenColumns);
  const rowLines = gridLineOffsets(rows, rowWindow).filter((top) => top <= height);
  const lines = (window: AxisWindow, width: number) => [
    ...rowLines.map((top) => <i key={`row ${top}`} className="rowLine" style={{ top }} />),
    ...gridLineOffsets(columns, window)
      .filter((left) => left <= width)
      .map((left) => <i key={`column ${left}`} className="columnLine" style={{ left }} />),
  ];
  return (
    <div className={classNames("sheetPane", className)} style={{ height }}>
      {lines(columnWindow, columns.total)}
      {frozenColumns > 0 && (
        <div className="sheetSide" style={{ width: frozenWidth }}>
          {lines({ start: 0, length: frozenWidth }, frozenWidth)}
        </div>
      )}
      {shownRows.map(({ row, cells }) => (
        <Row
          key={row}
          row={row}
          cells={cells}
          look={look}
          activeColumn={activeCell?.row === row ? activeCell.column : -1}
        />
      ))}
    </div>
  );
}

/** A tile that arrives puts all rows together anew, and most of them come out as they were. */
const Row = memo(
  RowCells,
  (before, now) =>
    before.look === now.look &&
    before.activeColumn === now.activeColumn &&
    (before.cells === now.cells || JSON.stringify(before.cells) === JSON.stringify(now.cells)),
);

function RowCells({ row, cells, look, activeColumn }: RowProps) {
  const draw = (from: number, to: number) =>
    cells
      .filter(({ column }) => column >= from && column < to)
      .map((cell) => (
        <SecurePreviewCell
          key={cell.column}
          cell={cell}
          look={look}
          freeUntil={Math.min(cells.find(({ column, text }) => column > cell.column && text)?.column ?? to, to)}
          isActive={cell.column === activeColumn}
        />
      ));
  if (cells.length === 0) return null;
  return (
    <div className="sheetRow" role="row" aria-rowindex={row + 1} style={{ top: look.rows.offset(row) }}>
      {look.frozenColumns > 0 && <div className="sheetFrozenCells">{draw(0, look.frozenColumns)}</div>}
      {draw(look.frozenColumns, look.columns.count)}
    </div>
  );
}

function SecurePreviewCell({ cell, look, freeUntil, isActive }: CellProps) {
  const { rows, columns } = look;
  const { row, column, endRow, endColumn, text } = cell;
  const style = look.styles.get(cell.styleId);
  const left = columns.offset(column);
  const isMerged = endRow > row + 1 || endColumn > column + 1;
  const isMarked = isActive || isHit(text, look.query);
  const runsOn =
    !isMerged && !style?.wrapText && freeUntil > endColumn && (style?.horizontalAlign ?? "left") === "left";
  const box: CSSProperties = {
    marginLeft: left,
    width: columns.offset(endColumn) - left,
    height: rows.offset(endRow) - rows.offset(row),
    alignContent: VERTICAL_PLACES[style?.verticalAlign ?? "top"],
    backgroundColor: isMarked ? undefined : style?.backgroundColor,
    color: isMarked ? undefined : style?.textColor,
    fontFamily: cellFontStack(style?.fontFamily),
    fontSize: (style?.fontSize ?? DEFAULT_FONT_SIZE) * PIXELS_PER_POINT * look.zoom,
    fontWeight: style?.bold ? 600 : undefined,
    fontStyle: style?.italic ? "italic" : undefined,
    textAlign: style?.horizontalAlign as CSSProperties["textAlign"],
    whiteSpace: style?.wrapText ? "break-spaces" : undefined,
  };
  return (
    <div
      className={classNames("sheetCell", isMerged && "sheetCell-merged", runsOn && "sheetCell-runsOn")}
      role="cell"
      aria-rowindex={row + 1}
      aria-colindex={column + 1}
      aria-current={isActive || undefined}
      data-hit={isMarked || undefined}
      style={box}
    >
      <span style={runsOn ? { maxWidth: columns.offset(freeUntil) - left } : undefined}>{text}</span>
    </div>
  );
}
