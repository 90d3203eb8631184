/*
 * Runs in a thread of its own: reads the file named in workerData, makes a copy that suits its
 * kind, and posts the result to the parent as its one message.
 */
import { readFile } from "node:fs/promises";
import { parentPort, workerData } from "node:worker_threads";
import type { OfficeKind } from "../../../organisation.ts";
import { Rejected, UNSUPPORTED, type Conversion, type SafeCopy } from "../safeCopy.ts";
import { drawPages } from "./drawPages.ts";
import { openPackage } from "./officePackage.ts";
import { printedWorkbook } from "./printedWorkbook.ts";
import { readDocument } from "./readDocument.ts";
import { readWorkbook } from "./readWorkbook.ts";
import { cutIntoTiles } from "./sheetTiles.ts";

const { path, kind } = workerData as { path: string; kind: OfficeKind };
parentPort?.postMessage(await convert(), []);

async function convert(): Promise<Conversion> {
  try {
    return { status: "ready", copy: await safeCopy(await readFile(path)) };
  } catch (error) {
    // A Rejected is an answer and goes back as a message. Anything else is thrown on and reaches
    // the parent as the worker's error event.
    if (error instanceof Rejected) return error.rejection;
    throw error;
  }
}

async function safeCopy(bytes: Buffer): Promise<SafeCopy> {
  // Comes before the kind is looked at, so a package refused here gives its own reason, whatever
  // the kind.
  const main = openPackage(bytes);
  if (kind === "docx") return { pages: await drawPages(readDocument(main)), sheets: [], styles: [] };
  if (kind !== "xlsx") throw new Rejected(UNSUPPORTED);
  const workbook = readWorkbook(main);
  const printed = printedWorkbook(workbook);
  return {
    pages: printed ? await drawPages(printed) : [],
    sheets: workbook.sheets.map(cutIntoTiles),
    styles: workbook.styles,
  };
}
