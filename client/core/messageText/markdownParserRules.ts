import type { Nodes, Root } from "mdast";
import { fromMarkdown } from "mdast-util-from-markdown";
import { gfmFromMarkdown } from "mdast-util-gfm";
import { gfm } from "micromark-extension-gfm";
import { parsingMeter, TooCostly } from "./parsingMeter.ts";

const SYNTAX = gfm();
const TREE_STEPS = [gfmFromMarkdown()];

const INLINE_SIGNS = /[\\`*_~[<&|\r\t\0\uFEFF]/;
const BARE_ADDRESS = /:\/\/|www\.|[\w.+-]@/i;
/** The start of a block, or white space that the parser would drop. */
const LINE_SIGNS = /^[ #>+=:-]|^\d+[.)]| $|^$/m;

const DEEPEST_NESTING = 100;
/** No text as short as this is costly, and most messages are. */
const UNMETERED_LENGTH = 200;
/** About a tenth of a second. */
export const MESSAGE_BUDGET = 2_500_000;

/** Null for a text that would hold up the page, or overflow the stack of whoever walks its tree: anyone can send one. */
export function parseMarkdown(text: string, budget = MESSAGE_BUDGET): Root | null {
  if (text.length > budget / 4) return null;
  try {
    const extensions = text.length > UNMETERED_LENGTH ? [SYNTAX, parsingMeter(budget)] : [SYNTAX];
    const tree = fromMarkdown(text, { extensions, mdastExtensions: TREE_STEPS });
    return isDeeperThan(tree, DEEPEST_NESTING) ? null : tree;
  } catch (error) {
    if (error instanceof TooCostly || error instanceof RangeError) return null;
    throw error;
  }
}

/** False promises that parsing would give one paragraph with exactly this text, so the parser can be skipped. */
export function hasMarkdownSigns(text: string): boolean {
  return BARE_ADDRESS.test(text) || changesWords(text);
}

/** The same, but a bare address may become a link, which reads as it was written. */
export function changesWords(text: string): boolean {
  return INLINE_SIGNS.test(text) || LINE_SIGNS.test(text);
}

/** For a text that is not parsed: takes back what the composer did to keep its signs and blanks from the parser. */
export function unescapeMarkdown(text: string): string {
  return text.replace(/\\([!-/:-@[-`{-~])|&#x(20|9);| {2}(?=\n)/g, (_, sign = "", blank?: string) =>
    blank ? String.fromCharCode(parseInt(blank, 16)) : sign,
  );
}

function isDeeperThan(node: Nodes, depth: number): boolean {
  return depth < 0 || ("children" in node && node.children.some((child) => isDeeperThan(child, depth - 1)));
}
