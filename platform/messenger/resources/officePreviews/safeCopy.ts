import type { PreviewCellStyle, PreviewSheet, PreviewTextRun } from "../../../../client/records/securePreview.ts";
import type { StoredPreview } from "../../organisation.ts";

/** All that a client gets to see of a document: pictures, plain text and numbers. */
export interface SafeCopy {
  pages: CopiedPage[];
  sheets: CopiedSheet[];
  styles: PreviewCellStyle[];
}

export interface CopiedPage {
  width: number;
  height: number;
  image: Uint8Array;
  thumbnail: Uint8Array;
  runs: PreviewTextRun[];
}

/** Held as texts and plain lists: a million records would stall the thread that takes them over. */
export interface CopiedSheet {
  outline: Omit<PreviewSheet, "id" | "tilesEndpoint">;
  /** The JSON of each tile that is not empty, by `tileKey`. */
  tiles: Map<string, string>;
  /** What the cells show, as `searchForm`, and where each of them stands. */
  texts: string[];
  rows: number[];
  columns: number[];
}

export type Rejection = Required<Pick<StoredPreview, "status" | "failure">>;
export type Conversion = { status: "ready"; copy: SafeCopy } | Rejection;

export const TOO_LARGE: Rejection = { status: "failed", failure: "too_large" };
export const BROKEN: Rejection = { status: "failed", failure: "processing_failed" };
export const UNSUPPORTED: Rejection = { status: "unsupported", failure: "unsupported_content" };

/** Ends a conversion with a known reason. */
export class Rejected extends Error {
  readonly rejection: Rejection;

  constructor(rejection: Rejection) {
    super(rejection.failure);
    this.rejection = rejection;
  }
}

export function tileKey(rowStart: number, columnStart: number): string {
  return `${rowStart}:${columnStart}`;
}

export function searchForm(text: string): string {
  return text.normalize("NFKC").toLowerCase();
}
