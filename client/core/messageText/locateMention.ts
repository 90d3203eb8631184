import type { MentionRange } from "./composerSnapshot.ts";

/** Placing one may take a pass over the whole text, so any further ones stay the words that they are. */
export const MOST_MENTIONS = 200;

/** Other clients count offsets in code points; a range is believed only where it covers "@" and the label. */
export function locateMention(body: string, mention: MentionRange): { start: number; end: number } | null {
  const { user_id, label, start, end } = mention;
  if (!user_id || !Number.isInteger(start) || !Number.isInteger(end) || start < 0 || end <= start) return null;
  const covers = (range: { start: number; end: number }) =>
    range.end <= body.length && unescapeMarkdownPunctuation(body.slice(range.start, range.end)) === `@${label}`;
  if (covers({ start, end })) return { start, end };

  const converted = { start: codePointOffsetToUtf16(body, start), end: codePointOffsetToUtf16(body, end) };
  return covers(converted) ? converted : null;
}

export function codePointOffsetToUtf16(text: string, offset: number): number {
  let at = 0;
  for (let left = offset; left > 0 && at < text.length; left--) at += (text.codePointAt(at) ?? 0) > 0xffff ? 2 : 1;
  return at;
}

function unescapeMarkdownPunctuation(text: string): string {
  return text.replace(/\\([!-/:-@[-`{-~])/g, "$1");
}
