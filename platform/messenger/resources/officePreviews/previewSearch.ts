/*
 * Finds a phrase in a converted document and returns one page of hits. `searchCopy` brings the
 * query into the same search form as the stored text, collects all hits from the cells or from the
 * page runs, and then cuts the requested window out of that list. Nothing is kept between calls,
 * so a cursor is a plain offset into a list that is built anew each time.
 */
import type {
  PreviewSearchPage,
  PreviewSearchRequest,
  PreviewSearchResult,
  PreviewTextRun,
} from "../../../../client/records/securePreview.ts";
import { searchForm, type SafeCopy } from "./safeCopy.ts";

/** A cursor is the number of results that lie before it. Positions count from 1. */
export function searchCopy(copy: SafeCopy, request: PreviewSearchRequest): PreviewSearchPage {
  const { scope, direction, cursor, limit } = request;
  const query = searchForm(request.query);
  const found = scope === "grid" ? cellsWith(copy, query) : runsWith(copy, query);
  const total = found.length;
  const isForward = direction === "forward";
  const edge = isForward ? 0 : total;
  // Without a cursor, a backward search starts at the far end. The text "0" still counts as a
  // cursor, and one past the end is cut to `total`.
  const from = cursor ? Math.min(Number(cursor), total) : edge;
  // With 25 hits and a limit of 10, forward gives 0 to 10, and backward gives 15 to 25 with "15"
  // as the previous cursor.
  const [start, end] = isForward ? [from, Math.min(from + limit, total)] : [Math.max(from - limit, 0), from];
  return {
    results: found.slice(start, end),
    total,
    startPosition: start + 1,
    nextCursor: end < total ? String(end) : undefined,
    previousCursor: start > 0 ? String(start) : undefined,
  };
}

function cellsWith({ sheets }: SafeCopy, query: string): PreviewSearchResult[] {
  const found: PreviewSearchResult[] = [];
  for (const [sheet, { texts, rows, columns }] of sheets.entries()) {
    for (const [at, text] of texts.entries()) {
      if (!text.includes(query)) continue;
      const [row = 0, column = 0] = [rows[at], columns[at]];
      found.push({ id: `${sheet}-${at}`, kind: "cell", sheetId: String(sheet), row, column });
    }
  }
  return found;
}

/** A phrase may go on in the next line or in another style: it counts for the run in which it begins. */
function runsWith({ pages }: SafeCopy, query: string): PreviewSearchResult[] {
  return pages.flatMap(({ runs }, page) => {
    // The line break keeps a phrase from matching across runs that do not join.
    const texts = runs.map((run, at) => searchForm(run.text) + (leadsInto(run, runs[at + 1]) ? "" : "\n"));
    const whole = texts.join("");
    let end = 0;
    return texts.flatMap((text, runIndex): PreviewSearchResult[] => {
      const start = end;
      end += text.length;
      // The window reaches `query.length - 1` past the run, so a match must begin inside it. For
      // touching runs "Hel" and "lo", "ello" counts for the first alone.
      if (!whole.slice(start, end + query.length - 1).includes(query)) return [];
      return [{ id: `${page}-${runIndex}`, kind: "page", pageId: String(page), runIndex }];
    });
  });
}

function leadsInto(run: PreviewTextRun, next: PreviewTextRun | undefined): boolean {
  return run.text.endsWith(" ") || (next !== undefined && Math.abs(run.x + run.width - next.x) < 0.001);
}
