/*
 * Reads a workbook into sheets of cells with their display text ready, and one list of styles that
 * all sheets share. Cell formats and shared strings are loaded first, because reading a cell needs
 * both. Each visible sheet is then read row by row while its XML is parsed, and the settings
 * around the rows are taken from what remains. The totals of cells and text run across all sheets,
 * so their limits hold for the whole workbook. The file counts rows and columns from 1, the result
 * from 0.
 */
import type {
  PreviewAxisSize,
  PreviewCell,
  PreviewCellStyle,
  PreviewMerge,
} from "../../../../../client/records/securePreview.ts";
import { BROKEN, Rejected, TOO_LARGE, UNSUPPORTED } from "../safeCopy.ts";
import { PLAIN_FORMAT, readCellFormats, writeNumber } from "./cellFormats.ts";
import type { PackagePart } from "./officePackage.ts";
import { child, children, isTrue, numberIn, type XmlElement } from "./xml.ts";

export interface Workbook {
  sheets: Sheet[];
  styles: PreviewCellStyle[];
}

export interface Sheet {
  name: string;
  /**
   * Sparse: a cell with neither text nor a background is not listed.
   */
  cells: Cell[];
  merges: PreviewMerge[];
  /** As far as there is something to read. */
  rowCount: number;
  columnCount: number;
  defaultRowHeight: number;
  defaultColumnWidth: number;
  rowHeights: PreviewAxisSize[];
  columnWidths: PreviewAxisSize[];
  frozenRows: number;
  frozenColumns: number;
}

export type Cell = Required<Pick<PreviewCell, "row" | "column" | "styleId" | "display">>;

type CellReader = (cell: XmlElement) => Pick<Cell, "styleId" | "display"> | undefined;

const MAX_CELLS = 1_000_000;
const MAX_TEXT_LENGTH = 100_000_000;
const MAX_ROWS = 1_048_576;
const MAX_COLUMNS = 16_384;
/**
 * A row of 15 points is 20 pixels high.
 */
const PIXELS_PER_POINT = 4 / 3;
/**
 * Column widths are given in digits: the fallback of 9.14 becomes 73 pixels.
 */
const PIXELS_PER_DIGIT = 8;

/** Formulas are never computed: a cell shows the value that was saved with it. Hidden sheets and cells are left out. */
export function readWorkbook(main: PackagePart): Workbook {
  const root = main.xml();
  if (root.name !== "workbook") throw new Rejected(UNSUPPORTED);
  const formats = readCellFormats(main);
  const strings = sharedStrings(main);
  const datesFrom1904 = isTrue(child(root, "workbookPr")?.attributes.date1904);
  const styles: PreviewCellStyle[] = [];
  const styleIds = new Map<string, number>();
  let cellCount = 0;
  let textLength = 0;

  // Gives nothing for a cell that would show nothing; such a cell does not count towards the
  // limits either.
  const readCell: CellReader = (cell) => {
    const { s: formatIndex = "0", t: type = "n" } = cell.attributes;
    const { style, pattern } = formats[Number(formatIndex)] ?? PLAIN_FORMAT;
    const value = child(cell, "v")?.text ?? "";
    // The empty value is ruled out first, because Number("") is 0 and a blank cell would show a
    // zero.
    const isNumber = type === "n" && value !== "" && Number.isFinite(Number(value));
    const display = isNumber ? writeNumber(Number(value), pattern, datesFrom1904) : cellText(cell, value, strings);
    if (!display && !style.backgroundColor) return undefined;
    textLength += display.length;
    if (++cellCount > MAX_CELLS || textLength > MAX_TEXT_LENGTH) throw new Rejected(TOO_LARGE);
    // Without an alignment of their own, numbers stand at the right.
    const styleKey = `${formatIndex} ${isNumber}`;
    // A new style's id is its place in the list, so styles[styleId] finds it. One format used for
    // both text and numbers makes two styles, as their default alignments differ.
    const styleId = styleIds.get(styleKey) ?? styles.length;
    styleIds.set(styleKey, styleId);
    styles[styleId] ??= {
      ...style,
      id: styleId,
      horizontalAlign: style.horizontalAlign ?? (isNumber ? "right" : "left"),
    };
    return { styleId, display };
  };

  const sheets = children(child(root, "sheets"), "sheet")
    .filter(({ attributes }) => (attributes.state ?? "visible") === "visible")
    .map(({ attributes }) => readSheet(attributes.name ?? "", main.related(attributes.id), readCell));
  return { sheets, styles };
}

function sharedStrings(main: PackagePart): string[] {
  const strings: string[] = [];
  // Cells refer to these strings by position, so even an empty one must be added. The push returns
  // the new length, and "> 0" makes that the true by which the element is taken.
  main.related("sharedStrings")?.xml((element) => element.name === "si" && strings.push(richText(element)) > 0);
  return strings;
}

function cellText(cell: XmlElement, value: string, strings: string[]): string {
  switch (cell.attributes.t) {
    case "s":
      return strings[Number.parseInt(value, 10)] ?? "";
    case "inlineStr":
      return richText(child(cell, "is"));
    case "b":
      return isTrue(value) ? "ИСТИНА" : "ЛОЖЬ";
    default:
      // Error codes and the saved text results of formulas are shown as they stand.
      return value;
  }
}

function richText(element: XmlElement | undefined): string {
  // Plain text stands directly in the element, formatted text in runs. Both are joined, and a
  // missing one adds nothing.
  const text = [element, ...children(element, "r")].map((run) => child(run, "t")?.text ?? "").join("");
  return text.replaceAll("_x000D_", "");
}

function readSheet(name: string, part: PackagePart | undefined, readCell: CellReader): Sheet {
  if (!part) throw new Rejected(BROKEN);
  const all: Cell[] = [];
  const rowHeights: PreviewAxisSize[] = [];
  // Starts before the first row: a row without a number follows the last one, so the first becomes
  // -1 + 2 - 1 = 0.
  let row = -1;

  const root = part.xml((element) => {
    // Other elements are declined and stay in the tree, where the columns, merges and panes are
    // looked up below.
    if (element.name !== "row") return false;
    const { r: number, ht, hidden } = element.attributes;
    row = Math.trunc(numberIn(number, 1, MAX_ROWS) ?? row + 2) - 1;
    // A hidden row is recorded with height 0 and its cells are skipped, so their text does not
    // count towards the limits.
    const height = isTrue(hidden) ? 0 : numberIn(ht, 0, 409);
    if (height !== undefined) rowHeights.push({ index: row, size: Math.round(height * PIXELS_PER_POINT) });
    let column = -1;
    for (const cell of height === 0 ? [] : children(element, "c")) {
      // A cell without a usable reference stands right after the one before it.
      column = placeOf(cell.attributes.r)?.column ?? column + 1;
      const content = readCell(cell);
      if (content) all.push({ row, column, ...content });
    }
    return true;
  });

  const widths = columnWidths(root);
  // A width of 0 marks a hidden column; a column without an entry has the default width and is
  // kept.
  const cells = all.filter(({ column }) => widths.get(column) !== 0);
  // Only cells with text set the extent, so a coloured but empty area does not stretch the sheet.
  const written = cells.filter(({ display }) => display);
  const { defaultRowHeight, defaultColWidth } = child(root, "sheetFormatPr")?.attributes ?? {};
  const { state, xSplit, ySplit } = child(root, "sheetViews", "sheetView", "pane")?.attributes ?? {};
  // Only in a frozen pane are these numbers counts of rows and columns; in a pane that is merely
  // split they are lengths.
  const frozen = (split?: string) => (state?.startsWith("frozen") ? Math.trunc(numberIn(split, 0, 1000) ?? 0) : 0);
  return {
    name,
    cells,
    merges: children(child(root, "mergeCells"), "mergeCell").flatMap(({ attributes }) => mergeOf(attributes.ref)),
    rowCount: written.reduce((count, cell) => Math.max(count, cell.row + 1), 0),
    columnCount: written.reduce((count, cell) => Math.max(count, cell.column + 1), 0),
    defaultRowHeight: Math.round((numberIn(defaultRowHeight, 6, 409) ?? 15) * PIXELS_PER_POINT),
    defaultColumnWidth: Math.round((numberIn(defaultColWidth, 2, 250) ?? 9.14) * PIXELS_PER_DIGIT),
    rowHeights,
    columnWidths: Array.from(widths, ([index, size]) => ({ index, size })),
    frozenRows: frozen(ySplit),
    frozenColumns: frozen(xSplit),
  };
}

function columnWidths(sheet: XmlElement): Map<number, number> {
  const widths = new Map<number, number>();
  for (const { attributes } of children(child(sheet, "cols"), "col")) {
    const width = isTrue(attributes.hidden) ? 0 : numberIn(attributes.width, 0, 250);
    if (width === undefined) continue;
    // Without a usable end the range is empty. The upper limit also bounds the loop, whatever the
    // file claims.
    const last = numberIn(attributes.max, 1, MAX_COLUMNS) ?? 0;
    // A range from 2 to 4 fills the indexes 1, 2 and 3.
    for (let number = numberIn(attributes.min, 1, MAX_COLUMNS) ?? 1; number <= last; number++) {
      widths.set(number - 1, Math.round(width * PIXELS_PER_DIGIT));
    }
  }
  return widths;
}

function mergeOf(range = ""): PreviewMerge[] {
  const [start, end] = range.split(":").map((corner) => placeOf(corner));
  // A range with one corner, an unreadable corner or corners in reverse gives no merge.
  if (!start || !end || end.row < start.row || end.column < start.column) return [];
  return [{ startRow: start.row, startColumn: start.column, endRow: end.row, endColumn: end.column }];
}

/** "B3" is row 2, column 1. */
function placeOf(reference = ""): { row: number; column: number } | undefined {
  const [, letters, digits] = /^([A-Z]{1,3})([1-9]\d{0,6})$/.exec(reference) ?? [];
  if (!letters) return undefined;
  // Base 26 with A as 1: "AB" is 1 * 26 + 2 = 28, so its column is 27.
  const number = [...letters].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0);
  return { row: Number(digits) - 1, column: number - 1 };
}
