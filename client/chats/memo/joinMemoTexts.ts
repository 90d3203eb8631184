import { diffPatch, patch, stripPatch } from "node-diff3";
import { isSameRecord } from "../../records/sameRecord.ts";
import { isSameMemoText } from "./memoRules.ts";

/**
 * An edited text with what others have changed in its `base` meanwhile. Where both have changed the same lines, the
 * edited ones stay with `overwrite`; without it, there is no result.
 */
export function joinMemoTexts(base: string, edited: string, stored: string, overwrite = false): string | undefined {
  if (isSameMemoText(base, stored)) return edited;
  const lines = linesOf(base);
  const changesIn = (text: string) => stripPatch(diffPatch(lines, linesOf(text)));
  const own = changesIn(edited);
  const theirs = changesIn(stored).filter((change) => !own.some((same) => isSameRecord(same, change)));
  // Two additions in one place both find room there.
  const joined = theirs.filter(
    ({ buffer1: { offset: start, length } }) =>
      !own.some(({ buffer1: other }) => start < other.offset + other.length && other.offset < start + length),
  );
  if (joined.length < theirs.length && !overwrite) return undefined;
  const changes = [...joined, ...own].sort(
    ({ buffer1: a }, { buffer1: b }) => a.offset - b.offset || a.length - b.length,
  );
  return patch(lines, changes).join("\n");
}

function linesOf(text: string): string[] {
  return text.trim() ? text.trimEnd().split(/\r?\n/) : [];
}
