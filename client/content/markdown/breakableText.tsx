import type { ReactNode } from "react";

const LONG_WORD = /(?<![^ \n])[^ \n]{400}/;
/** Ends between two whole characters where it can; a pile of accents has no such place. */
const STRETCHES = /[^]{1,200}[\p{M}\u200d\p{Emoji_Modifier}]{0,8}/gu;

/**
 * Wrapping one endless word takes the browser quadratic time when its letters are kerned or joined: seconds for
 * "a.a.a.…". Places to break at end that, and are neither seen nor copied.
 */
export function breakableText(text: string): ReactNode {
  if (!LONG_WORD.test(text)) return text;
  return text.match(STRETCHES)?.flatMap((stretch, index) => [stretch, <wbr key={index} />]);
}
