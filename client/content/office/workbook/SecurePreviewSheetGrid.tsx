import { useEffect, useEffectEvent, useMemo, useRef, type ClipboardEvent, type KeyboardEvent } from "react";
import { RetryBanner } from "../../../look/status/RetryBanner.tsx";
import type { PreviewCellStyle, PreviewSheet } from "../../../records/securePreview.ts";
import type { PreviewViewProps } from "../previewView.ts";
import { useScrollKeptOnZoom } from "../useScrollKeptOnZoom.ts";
import { createAxisLayout, effectiveZoom, frozenCount, steppedOffset, tileStarts } from "./axisRules.ts";
import { ColumnHeaders } from "./ColumnHeaders.tsx";
import { SheetPane, type SheetLook } from "./SheetPane.tsx";
import { useSheetTiles } from "./useSheetTiles.ts";
import { useSheetViewport } from "./useSheetViewport.ts";
import "./SecurePreviewSheetGrid.css";

/** What the user has made of them, at zoom 1. */
export type ColumnWidths = ReadonlyMap<number, number>;

interface SheetGridProps extends Pick<PreviewViewProps, "accessToken" | "zoom" | "query"> {
  sheet: PreviewSheet;
  styles: PreviewCellStyle[] | undefined;
  activeCell: { row: number; column: number } | undefined;
  columnWidths: ColumnWidths | undefined;
  /** Without a width the sheet's own holds again. */
  onColumnWidth(column: number, width: number | undefined): void;
}

const DEFAULT_ROW_HEIGHT = 20;
const DEFAULT_COLUMN_WIDTH = 73;

/** Headers and frozen panes are sticky, so they stand still without waiting for a script. */
export function SecurePreviewSheetGrid(props: SheetGridProps) {
  const { sheet, styles, query, activeCell, columnWidths } = props;
  const zoom = effectiveZoom(props.zoom);
  const ref = useRef<HTMLDivElement>(null);
  const { width, height, rowWindow, columnWindow } = useSheetViewport(ref);
  useScrollKeptOnZoom(ref, zoom);

  const rows = useMemo(
    () => createAxisLayout(sheet.rowCount, sheet.defaultRowHeight || DEFAULT_ROW_HEIGHT, sheet.rowHeights ?? [], zoom),
    [sheet, zoom],
  );
  const columns = useMemo(() => {
    const sizes = [
      ...(sheet.columnWidths ?? []),
      ...Array.from(columnWidths ?? [], ([index, size]) => ({ index, size })),
    ];
    return createAxisLayout(sheet.columnCount, sheet.defaultColumnWidth || DEFAULT_COLUMN_WIDTH, sizes, zoom);
  }, [sheet, columnWidths, zoom]);
  const frozenRows = frozenCount(rows, sheet.frozenRows, height);
  const frozenColumns = frozenCount(columns, sheet.frozenColumns, width);
  const stylesById = useMemo(() => new Map(styles?.map((style) => [style.id, style])), [styles]);
  const look = useMemo(
    (): SheetLook => ({ rows, columns, frozenColumns, styles: stylesById, zoom, query }),
    [rows, columns, frozenColumns, stylesById, zoom, query],
  );

  const tiles = useSheetTiles(
    sheet.tilesEndpoint,
    props.accessToken,
    tileStarts(rows, rowWindow, frozenRows, sheet.tileRows),
    tileStarts(columns, columnWindow, frozenColumns, sheet.tileColumns),
  );
  const firstRow = rows.indexAt(rowWindow.start);
  const lastRow = rows.indexAt(rowWindow.start + rowWindow.length);
  const pane = { look, columnWindow, activeCell };

  const reveal = useEffectEvent((row: number, column: number) => {
    // In the middle of what the frozen panes leave free.
    const top = rows.offset(row) - (height + rows.offset(frozenRows) - rows.size(row)) / 2;
    const free = width - columns.offset(frozenColumns);
    const left = columns.offset(column) - columns.offset(frozenColumns) - Math.max(free - columns.size(column), 0) / 2;
    ref.current?.scrollTo({ top, left, behavior: "smooth" });
  });
  useEffect(() => activeCell && reveal(activeCell.row, activeCell.column), [activeCell]);

  function scrollByKey(event: KeyboardEvent<HTMLElement>) {
    const { scrollTop, scrollLeft, scrollWidth } = event.currentTarget;
    // By the first row or column beside the frozen panes.
    const [above, beside] = [rows.offset(frozenRows), columns.offset(frozenColumns)];
    const places: Record<string, ScrollToOptions> = {
      ArrowUp: { top: steppedOffset(rows, above + scrollTop, -1) - above },
      ArrowDown: { top: steppedOffset(rows, above + scrollTop, 1) - above },
      ArrowLeft: { left: steppedOffset(columns, beside + scrollLeft, -1) - beside },
      ArrowRight: { left: steppedOffset(columns, beside + scrollLeft, 1) - beside },
      Home: { left: 0 },
      End: { left: scrollWidth },
    };
    const place = places[event.key];
    if (!place || event.defaultPrevented) return;
    event.preventDefault();
    // A held key would begin the same glide again and again.
    event.currentTarget.scrollTo({ ...place, behavior: event.repeat ? "instant" : "smooth" });
  }

  return (
    <>
      {tiles.failed && (
        <RetryBanner variant="warning" onRetry={tiles.retry}>
          Не удалось загрузить часть листа.
        </RetryBanner>
      )}
      <div
        ref={ref}
        className="sheet scrolls"
        data-theme="light"
        // Not a grid: no cell takes the focus, so the arrows of a screen reader have to go on reading.
        role="table"
        aria-label={`Лист ${sheet.name}`}
        aria-rowcount={sheet.rowCount}
        aria-colcount={sheet.columnCount}
        aria-busy={tiles.isLoading}
        tabIndex={0}
        onKeyDown={scrollByKey}
        onCopy={copyCells}
      >
        <div className="sheetCanvas" style={{ width: columns.total }}>
          <div className="sheetTop">
            <ColumnHeaders look={look} columnWindow={columnWindow} onColumnWidth={props.onColumnWidth} />
            {frozenRows > 0 && (
              <SheetPane
                {...pane}
                className="sheetPane-frozen"
                height={rows.offset(frozenRows)}
                rowWindow={{ start: 0, length: rows.offset(frozenRows) }}
                shownRows={tiles.rows.filter(({ row }) => row < frozenRows)}
              />
            )}
          </div>
          <SheetPane
            {...pane}
            height={rows.total}
            rowWindow={rowWindow}
            shownRows={tiles.rows.filter(({ row, endRow }) => row >= frozenRows && row <= lastRow && endRow > firstRow)}
          />
        </div>
      </div>
    </>
  );
}

/** As a spreadsheet copies them. The browser would put every cell on a line of its own. */
function copyCells(event: ClipboardEvent<HTMLElement>): void {
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
  // By its words: three clicks on a cell also reach into the next one.
  const cells = [...event.currentTarget.querySelectorAll(".sheetCell")].filter((cell) =>
    range?.intersectsNode(cell.firstChild?.firstChild ?? cell),
  );
  if (cells.length < 2) return;
  const firstColumn = Math.min(...cells.map((cell) => Number(cell.ariaColIndex)));
  const lines = [...Map.groupBy(cells, (cell) => cell.ariaRowIndex).values()].map((row) => {
    const texts: string[] = [];
    for (const cell of row) texts[Number(cell.ariaColIndex) - firstColumn] = cell.textContent.replace(/\s+/g, " ");
    return texts.join("\t");
  });
  event.preventDefault();
  event.clipboardData.setData("text/plain", lines.join("\n"));
}
