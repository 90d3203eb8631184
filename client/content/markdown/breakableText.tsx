import type { ReactNode } from "react";

const LONG_WORDS = /((?<![^ \n])[^ \n]{400,})/;
/** Ends between two whole characters where it can; a pile of accents has no such place. */
const STRETCHES = /[^]{1,200}[\p{M}\u200d\p{Emoji_Modifier}]{0,8}/gu;

const RIGHT_TO_LEFT =
  /[\u0590-\u08ff\u200f\u202b\u202e\u2067\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/gu;
const MOST_RIGHT_TO_LEFT = 4000;
const PIECES = /[^]{1,1000}(?:\s|$)|[^]{1,1000}/gu;

/** Changes of direction within one paragraph take the browser quadratic time too, and only a new block ends that. */
export function turnsTooOften(text: string): boolean {
  return text.length > MOST_RIGHT_TO_LEFT && (text.match(RIGHT_TO_LEFT)?.length ?? 0) > MOST_RIGHT_TO_LEFT;
}

export function textInBlocks(text: string): ReactNode {
  return text.match(PIECES)?.map((piece, index) => <div key={index}>{piece}</div>);
}

/** An indent or columns, as in "порты:\n веб   80". The indent after a hard break comes by itself: perhaps one blank. */
const MEANT_BLANKS = /^ $|\n |\t| {2}/;

/**
 * Wrapping one endless word takes the browser quadratic time when its letters are kerned or joined: seconds for
 * "a.a.a.…". Places to break at end that, and are neither seen nor copied.
 */
export function breakableText(text: string): ReactNode {
  if (MEANT_BLANKS.test(text)) return <span className="markdownBlanks">{wrappable(text)}</span>;
  return wrappable(text);
}

function wrappable(text: string): ReactNode {
  const parts = text.split(LONG_WORDS);
  if (parts.length === 1) return text;
  return parts.map((part, index) =>
    index % 2 === 0 ? (
      part
    ) : (
      // Or else each line would end at one of the places, half empty.
      <span key={index} style={{ wordBreak: "break-all" }}>
        {part.match(STRETCHES)?.flatMap((stretch, place) => [stretch, <wbr key={place} />])}
      </span>
    ),
  );
}
