/*
 * Reads an uploaded guest list into rows of texts. The ending of the file name alone decides
 * between workbook and separated text, and whatever fails while a workbook is read becomes one
 * refusal.
 */
import type { UploadedFile } from "../../fileStore.ts";
import { Refusal } from "../../http/replies.ts";
import { openPackage } from "../officePreviews/conversion/officePackage.ts";
import { readWorkbook } from "../officePreviews/conversion/readWorkbook.ts";

/** Little enough to be read without a worker. */
const MOST_UNPACKED_BYTES = 8 * 1024 * 1024;
const MOST_COLUMNS = 26;

/** The cells of a CSV or TSV text, or of a workbook's first sheet. */
export function tableOf({ name, bytes }: UploadedFile): string[][] {
  if (!/\.xlsx$/i.test(name)) return separatedRows(new TextDecoder().decode(bytes));
  try {
    return sheetRows(bytes);
  } catch {
    throw new Refusal(400, "unreadable_workbook", "Книга не читается. Сохраните список как CSV.");
  }
}

function separatedRows(text: string): string[][] {
  // The first tab, semicolon or comma in the text sets the separator, so with a tab in the header
  // a later comma stays inside its cell.
  const separator = /[\t;,]/.exec(text)?.[0] ?? ",";
  const cells = new RegExp(`(?:"((?:[^"]|"")*)"|([^${separator}\\n]*))(${separator}|\\n|$)`, "g");
  const rows: string[][] = [[]];
  // The pattern matches once more, empty, at the end of the text: "a,b" gives "a", "b" and an
  // empty cell.
  for (const [, quoted, plain = "", end] of text.replace(/\r\n?/g, "\n").matchAll(cells)) {
    rows.at(-1)?.push(quoted?.replaceAll('""', '"') ?? plain);
    if (end === "\n") rows.push([]);
  }
  return rows;
}

function sheetRows(bytes: Uint8Array): string[][] {
  const [sheet] = readWorkbook(openPackage(Buffer.from(bytes), MOST_UNPACKED_BYTES)).sheets;
  const cells = sheet?.cells.filter(({ column, display }) => display && column < MOST_COLUMNS) ?? [];
  // Rows get a fixed width with empty texts in the gaps, so that cells stay under their header.
  return Array.from(Map.groupBy(cells, ({ row }) => row).values(), (row) =>
    Array.from({ length: MOST_COLUMNS }, (_, place) => row.find(({ column }) => column === place)?.display ?? ""),
  );
}
