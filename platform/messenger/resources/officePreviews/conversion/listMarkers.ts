/*
 * Works out the bullet or number that stands before a list item. A list points to its definition
 * by id, and the level's format and text decide how the counts are written. The counts live
 * between calls, so the counter must be called once for each item, in document order.
 */
import { child, children, numberIn, valueOf, type XmlElement } from "./xml.ts";

export interface ListItem {
  marker: string;
  /** The paragraph properties of its level. */
  properties: XmlElement | undefined;
}

const BULLETS = ["•", "–", "·"];
const LATIN = "abcdefghijklmnopqrstuvwxyz";
const RUSSIAN = "абвгдежзиклмнопрстуфхцчшщыэюя";
/**
 * Largest first, because roman() takes the first value that fits.
 */
const ROMAN = Object.entries({
  m: 1000,
  cm: 900,
  d: 500,
  cd: 400,
  c: 100,
  xc: 90,
  l: 50,
  xl: 40,
  x: 10,
  ix: 9,
  v: 5,
  iv: 4,
  i: 1,
});

/** Returns a function that counts the items of every list as they come. */
export function createListCounter(numbering: XmlElement | undefined) {
  const definitions = new Map(children(numbering, "abstractNum").map((one) => [one.attributes.abstractNumId, one]));
  // Lists that share a definition still count apart.
  const lists = new Map(
    children(numbering, "num").map((list) => [
      list.attributes.numId,
      { levels: children(definitions.get(valueOf(list, "abstractNumId")), "lvl"), counts: [] as number[] },
    ]),
  );

  return (listId: string | undefined, depth: number): ListItem | undefined => {
    const list = lists.get(listId);
    const level = list?.levels[depth];
    if (!list || !level) return undefined;
    const { levels, counts } = list;
    const startOf = (at: number) => numberIn(valueOf(levels[at], "start"), 0, 9999) ?? 1;
    // A level's first item gets the start value itself: with start 1, 0 + 1.
    counts[depth] = (counts[depth] ?? startOf(depth) - 1) + 1;
    // Forgets the deeper levels, so they start again: after counts of 2 and 3, a new outer item
    // leaves only 3.
    counts.length = depth + 1;
    // A bullet's own sign is mostly a code of a symbol font, which is not here.
    const marker =
      valueOf(level, "numFmt") === "bullet"
        ? BULLETS[depth % BULLETS.length]
        : valueOf(level, "lvlText")?.replaceAll(/%(\d)/g, (_, digit: string) => {
            // "%1" is the outermost level. Counts of 2 and 3 turn "%1.%2" into "2.3"; a level that
            // was skipped shows its start value.
            const at = Number(digit) - 1;
            return writeCount(counts[at] ?? startOf(at), valueOf(levels[at], "numFmt"));
          });
    return { marker: marker ?? "", properties: child(level, "pPr") };
  };
}

function writeCount(count: number, format = ""): string {
  const letters = format.startsWith("russian") ? RUSSIAN : LATIN;
  let text = String(count);
  if (/Letter|^russian/.test(format)) text = letters.charAt((count - 1) % letters.length);
  else if (format.endsWith("Roman")) text = roman(count);
  return /upper/i.test(format) ? text.toUpperCase() : text;
}

/**
 * 14 gives "x", then 4 gives "iv": "xiv". At 0 nothing fits, which ends the recursion.
 */
function roman(count: number): string {
  const [signs, worth] = ROMAN.find(([, value]) => value <= count) ?? [];
  return signs && worth ? signs + roman(count - worth) : "";
}
