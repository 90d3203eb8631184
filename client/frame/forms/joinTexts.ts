import { diffPatch, type IStrippedPatchRes, patch, stripPatch } from "node-diff3";
import { isSameRecord } from "../../records/sameRecord.ts";

/** An unsaved text. */
export interface TextEdit {
  readonly text: string;
  /** What it was made from. A save joins what others have changed since. */
  readonly base: string;
}

/**
 * The edited text with what others have changed in its base meanwhile. Where both have changed the same lines, the
 * edited ones stay with `overwrite`; without it, there is no result.
 */
export function joinTexts(edit: TextEdit, stored: string, overwrite: true): string;
export function joinTexts(edit: TextEdit, stored: string, overwrite?: boolean): string | undefined;
export function joinTexts({ text: edited, base }: TextEdit, stored: string, overwrite = false): string | undefined {
  if (base.trimEnd() === stored.trimEnd()) return edited;
  const lines = linesOf(base);
  const changesIn = (text: string) =>
    stripPatch(diffPatch(lines, linesOf(text)))
      .flatMap(byLine)
      .map(({ buffer1: { offset, length }, buffer2 }) => {
        // Whoever fills a blank line only adds to it: there is room for others, too.
        const isBlank = lines.slice(offset, offset + length).every((line) => !line.trim());
        return { buffer1: { offset, length: isBlank && buffer2.chunk.length > 0 ? 0 : length }, buffer2 };
      });
  const own = changesIn(edited);
  const theirs = changesIn(stored).filter((change) => !own.some((same) => isSameRecord(same, change)));
  // Two additions in one place both find room there.
  const joined = theirs.filter(
    ({ buffer1: { offset: start, length } }) =>
      !own.some(({ buffer1: other }) => start < other.offset + other.length && other.offset < start + length),
  );
  if (joined.length < theirs.length && !overwrite) return undefined;
  // Own lines first: they may continue what stands above, such as a table. Behind a blank line, nothing does.
  const changes = [...own, ...joined].sort(
    ({ buffer1: a, buffer2: { chunk } }, { buffer1: b, buffer2: { chunk: other } }) =>
      a.offset - b.offset || a.length - b.length || Number(chunk[0] === "") - Number(other[0] === ""),
  );
  return patch(lines, changes).join("\n");
}

/** Of neighbouring lines that somebody has changed, another may have changed only one. */
function byLine(change: IStrippedPatchRes<string>): IStrippedPatchRes<string>[] {
  const { buffer1, buffer2 } = change;
  if (buffer1.length !== buffer2.chunk.length) return [change];
  return buffer2.chunk.map((line, at) => ({
    buffer1: { offset: buffer1.offset + at, length: 1 },
    buffer2: { chunk: [line] },
  }));
}

function linesOf(text: string): string[] {
  return text.trim() ? text.trimEnd().split(/\r?\n/) : [];
}
