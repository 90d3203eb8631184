import { strFromU8, unzipSync } from "fflate";
import { SaxesParser } from "saxes";
import type { UploadedFile } from "../../fileStore.ts";
import { Refusal } from "../../http/replies.ts";

const LARGEST_PART_BYTES = 8 * 1024 * 1024;
const SHEET = "xl/worksheets/sheet1.xml";
const STRINGS = "xl/sharedStrings.xml";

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
  const separator = /[\t;,]/.exec(text)?.[0] ?? ",";
  const cells = new RegExp(`(?:"((?:[^"]|"")*)"|([^${separator}\\n]*))(${separator}|\\n|$)`, "g");
  const rows: string[][] = [[]];
  for (const [, quoted, plain = "", end] of text.replace(/\r\n?/g, "\n").matchAll(cells)) {
    rows.at(-1)?.push(quoted?.replaceAll('""', '"') ?? plain);
    if (end === "\n") rows.push([]);
  }
  return rows;
}

function sheetRows(bytes: Uint8Array): string[][] {
  const parts = unzipSync(bytes, {
    filter: ({ name, originalSize }) => (name === SHEET || name === STRINGS) && originalSize <= LARGEST_PART_BYTES,
  });
  const [sheet, shared] = [parts[SHEET], parts[STRINGS]];
  if (!sheet) throw new Error("The workbook has no first sheet of a readable size");
  const strings = shared ? elementsOf(shared, "si") : [];
  const rows = new Map<string, string[]>();
  for (const { text, attributes } of elementsOf(sheet, "c")) {
    const [, column = "", number = ""] = /^([A-Z])(\d+)$/.exec(attributes.r ?? "") ?? [];
    if (!column) continue;
    const row = rows.get(number) ?? [];
    row[column.charCodeAt(0) - "A".charCodeAt(0)] = attributes.t === "s" ? (strings[Number(text)]?.text ?? "") : text;
    rows.set(number, row);
  }
  return [...rows.values()].map((row) => Array.from(row, (text = "") => text));
}

/** Each with its values and texts, without its formula. */
function elementsOf(xml: Uint8Array, name: string) {
  const found: { text: string; attributes: Partial<Record<string, string>> }[] = [];
  let isContent = false;
  const parser = new SaxesParser();
  parser.on("opentag", (tag) => {
    if (tag.name === name) found.push({ text: "", attributes: tag.attributes });
    isContent = tag.name === "v" || tag.name === "t";
  });
  parser.on("closetag", () => (isContent = false));
  parser.on("text", (text) => {
    const element = found.at(-1);
    if (element && isContent) element.text += text;
  });
  parser.write(strFromU8(xml)).close();
  return found;
}
