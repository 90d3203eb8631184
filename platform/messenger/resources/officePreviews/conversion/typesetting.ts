/*
 * Lays out paragraphs and tables as marks with fixed places and divides them into pages. Blocks
 * first become a flat list of strips, in which a mark's y counts from the top of its strip;
 * paginate then stacks the strips and moves their marks down to match. The content of a table cell
 * goes through both steps again in a narrower room, so a row can be cut into bands. Text widths
 * come from the room's measure.
 */
import type { Block, Paragraph, Table, TextStyle } from "./flow.ts";

interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

export type Mark = Box &
  (
    | { kind: "text"; text: string; style: TextStyle }
    | { kind: "picture"; bytes: Uint8Array | undefined }
    | { kind: "fill"; colour: string }
  );

/** A line of text, a row of a table or a gap: what no page break may cut. */
export interface Strip {
  height: number;
  marks: Mark[];
  startsPage?: boolean;
  keepsWithNext?: boolean;
}

export interface Room {
  width: number;
  /** Of a whole page. */
  height: number;
  measure(text: string, style: TextStyle): number;
}

/** The height of a text's box, for a font size of 1. */
export const LINE_HEIGHT = 1.25;
const TAB_STOP = 36;
const MARKER_GAP = 5;
const CELL_PADDING = { x: 5, y: 3 };
const RULE = { colour: "#b4c0c4", width: 0.5 };

export function typeset(blocks: Block[], room: Room): Strip[] {
  return blocks.flatMap((block) => (block.kind === "table" ? setTable(block, room) : setParagraph(block, room)));
}

/** Fills one box of this height after another. */
export function paginate(strips: Strip[], height: number): Strip[] {
  let page: Strip = { height: 0, marks: [] };
  const pages = [page];
  for (const [index, strip] of strips.entries()) {
    // A strip that keeps with the next asks for room for both. With 70 of 100 used, a strip of 15
    // would fit, but with 20 more up to the end of the next line it needs 35 and moves on.
    const needed = strip.height + (strip.keepsWithNext ? heightUpToNextLine(strips, index + 1) : 0);
    // A page without height takes whatever comes, so a strip taller than the page leaves no blank
    // page before it. Gaps have no marks and open no page by their height.
    if (page.height > 0 && (strip.startsPage || (strip.marks.length > 0 && page.height + needed > height))) {
      pages.push((page = { height: 0, marks: [] }));
    }
    for (const mark of strip.marks) page.marks.push({ ...mark, y: mark.y + page.height });
    page.height += strip.height;
  }
  return pages;
}

/**
 * Three strips reach past the gap after a paragraph and the gap before the next one to its first
 * line. If none of them has marks, the index is -1 and the sum 0.
 */
function heightUpToNextLine(strips: Strip[], from: number): number {
  const coming = strips.slice(from, from + 3);
  const line = coming.findIndex(({ marks }) => marks.length > 0);
  return coming.slice(0, line + 1).reduce((sum, { height }) => sum + height, 0);
}

function setParagraph(paragraph: Paragraph, room: Room): Strip[] {
  const { style, marker, align, keepsWithNext, lineSpacing = 1 } = paragraph;
  const indent = Math.min(paragraph.indent ?? 0, room.width / 2);
  const strips: Strip[] = [{ height: paragraph.before ?? 0, marks: [], startsPage: paragraph.startsPage }];
  let line: Mark[] = [];
  let x = Math.min(Math.max(indent + (paragraph.firstLine ?? 0), 0), room.width / 2);

  function endLine(): void {
    const tallest = Math.max(...line.map(({ height }) => height), line.length > 0 ? 0 : style.size * LINE_HEIGHT);
    const slack = Math.max(room.width - x, 0);
    const shift = align === "center" ? slack / 2 : align === "right" || align === "end" ? slack : 0;
    // Puts the point at 80% of each mark's height on one level, which lines up text of different
    // sizes. Beside a box of 25, one of 12.5 moves down by 10, and 10 + 12.5 × 0.8 equals 25 ×
    // 0.8.
    const marks = line.map((mark) => ({ ...mark, x: mark.x + shift, y: (tallest - mark.height) * 0.8 }));
    strips.push({ height: tallest + style.size * LINE_HEIGHT * (lineSpacing - 1), marks, keepsWithNext });
    line = [];
    x = indent;
  }

  function addWord(text: string, look: TextStyle): void {
    const inked = room.measure(text.trimEnd(), look);
    // A word wider than a full line is set letter by letter, going by code points so that no
    // surrogate pair is torn. The length test ends the recursion when even one letter is too wide.
    if (inked > room.width - indent && [...text].length > 1) {
      for (const letter of text) addWord(letter, look);
      return;
    }
    // The width without trailing spaces decides, so spaces after the last word may hang over the
    // edge.
    if (inked > 0 && x + inked > room.width && line.length > 0) endLine();
    const width = room.measure(text, look);
    const last = line.at(-1);
    // Pieces that touch and look alike grow into one mark. The gap left by a tab or a marker keeps
    // them apart.
    if (last?.kind === "text" && Math.abs(last.x + last.width - x) < 0.01 && isSameStyle(last.style, look)) {
      last.text += text;
      last.width += width;
    } else {
      line.push({ kind: "text", text, style: look, x, y: 0, width, height: look.size * LINE_HEIGHT });
    }
    x += width;
  }

  if (marker) {
    addWord(marker, { size: style.size, bold: style.bold, colour: style.colour });
    // With an indent of 36, a marker that ends at 28 lets the text start at 36; one that ends at
    // 38 pushes it to 43.
    x = Math.max(x + MARKER_GAP, indent);
  }
  for (const inline of paragraph.inlines) {
    if (inline.kind === "text") {
      for (const word of inline.text.replaceAll(/[\t\r\n]/g, " ").match(/[^ ]+ *| +/g) ?? [])
        addWord(word, inline.style);
    } else if (inline.kind === "picture") {
      const scale = Math.min(1, (room.width - indent) / inline.width, room.height / inline.height);
      const [width, height] = [inline.width * scale, inline.height * scale];
      if (x + width > room.width && line.length > 0) endLine();
      line.push({ kind: "picture", bytes: inline.bytes, x: Math.min(x, room.width - width), y: 0, width, height });
      x += width;
    } else if (inline.kind === "tab") {
      // Goes to the next stop even from a stop: both 36 and 40 lead to 72.
      x = (Math.floor(x / TAB_STOP) + 1) * TAB_STOP;
    } else {
      endLine();
      if (inline.kind === "pageBreak") strips.push({ height: 0, marks: [], startsPage: true });
    }
  }
  // An empty paragraph still gives a blank line; one that ends in a page break adds none to the
  // new page.
  if (line.length > 0 || paragraph.inlines.at(-1)?.kind !== "pageBreak") endLine();
  // A gap after a page break would give the new page height, and a next paragraph that starts a
  // page would then leave it blank.
  return [...strips, { height: strips.at(-1)?.startsPage ? 0 : (paragraph.after ?? 0), marks: [] }];
}

function isSameStyle(one: TextStyle, other: TextStyle): boolean {
  return one === other || JSON.stringify(one) === JSON.stringify(other);
}

function setTable({ columns, rows, ruled }: Table, room: Room): Strip[] {
  // At least 1, so that a table without cells causes no division by zero.
  const count = rows.reduce((most, row) => Math.max(most, sumOf(row.map(({ span }) => span))), 1);
  const wanted = columns.length > 0 && sumOf(columns) > 0 ? columns : Array<number>(count).fill(room.width / count);
  const scale = Math.min(1, room.width / sumOf(wanted));
  // Tables are shrunk to the room but not widened: columns of 300 and 300 in a width of 400 put
  // edge 1 at 200.
  const edge = (column: number) => sumOf(wanted.slice(0, column)) * scale;
  const fill = (colour: string, x: number, y: number, width: number, height: number): Mark[] => [
    { kind: "fill", colour, x, y, width, height },
  ];

  const strips = rows.flatMap((row, rowIndex) => {
    const placed = (cells: Table["rows"][number]) =>
      cells.map((cell, at) => ({ ...cell, column: sumOf(cells.slice(0, at).map(({ span }) => span)) }));
    const below = placed(rows[rowIndex + 1] ?? []);
    const cells = placed(row).map((cell) => {
      const x = edge(cell.column);
      const width = edge(cell.column + cell.span) - x;
      const inside = {
        ...room,
        width: Math.max(width - 2 * CELL_PADDING.x, 1),
        height: room.height - 2 * CELL_PADDING.y,
      };
      const goesOn = below.some(({ column, continues }) => continues && column === cell.column);
      // A row taller than the page goes on in further bands.
      return { ...cell, x, width, goesOn, bands: paginate(typeset(cell.blocks, inside), inside.height) };
    });
    // The cell with the most bands sets the number of strips. Cells that have run out still get
    // their ground and rules over the full height.
    return Array.from({ length: Math.max(0, ...cells.map(({ bands }) => bands.length)) }, (_, band): Strip => {
      const height = Math.max(...cells.map(({ bands }) => bands[band]?.height ?? 0)) + 2 * CELL_PADDING.y;
      const grounds = cells.flatMap((cell) => (cell.fill ? fill(cell.fill, cell.x, 0, cell.width, height) : []));
      const rules = cells.flatMap(({ x, width, continues, goesOn }) => [
        ...fill(RULE.colour, x, 0, RULE.width, height),
        ...fill(RULE.colour, x + width, 0, RULE.width, height),
        ...(continues ? [] : fill(RULE.colour, x, 0, width, RULE.width)),
        ...(goesOn ? [] : fill(RULE.colour, x, height, width, RULE.width)),
      ]);
      const content = cells.flatMap(({ x, bands }) =>
        (bands[band]?.marks ?? []).map((mark) => ({
          ...mark,
          x: mark.x + x + CELL_PADDING.x,
          y: mark.y + CELL_PADDING.y,
        })),
      );
      return { height, marks: [...grounds, ...(ruled ? rules : []), ...content] };
    });
  });
  return [...strips, { height: 2 * CELL_PADDING.y, marks: [] }];
}

function sumOf(values: number[]): number {
  return values.reduce((sum, value) => sum + value, 0);
}
