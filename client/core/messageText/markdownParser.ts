import type { Nodes, Root } from "mdast";
import { fromMarkdown } from "mdast-util-from-markdown";
import { gfmFromMarkdown } from "mdast-util-gfm";
import { gfm } from "micromark-extension-gfm";

const DIALECT = { extensions: [gfm()], mdastExtensions: [gfmFromMarkdown()] };

const INLINE_SIGNS = /[\\`*_~[<&|\r\t\0\uFEFF]/;
const BARE_ADDRESS = /:\/\/|www\.|[\w.+-]@/i;
/** The start of a block, or white space that the parser would drop. */
const LINE_SIGNS = /^[ #>+=:-]|^\d+[.)]| $|^$/m;

const DEEPEST_NESTING = 100;
const ENDLESS_PREFIXES = new RegExp(String.raw`^(?:[ \t]*(?:>|(?:[-*+]|\d+[.)])[ \t])){${DEEPEST_NESTING}}`, "m");
const MOST_SIGNS_IN_BLOCK = 3000;
const FENCED_CODE = /^```[^`\n]*\n[^]*?^```/gm;

/** Anyone can send a text that would freeze the parser, or overflow the stack of whoever walks its tree: it stays plain. */
export function parseMarkdown(text: string): Root {
  const tree = isTooCostly(text) ? null : fromMarkdown(text, DIALECT);
  if (tree && !isDeeperThan(tree, DEEPEST_NESTING)) return tree;
  return { type: "root", children: [{ type: "paragraph", children: [{ type: "text", value: text }] }] };
}

/** False promises that parsing would give one paragraph with exactly this text, so the parser can be skipped. */
export function hasMarkdownSigns(text: string): boolean {
  return INLINE_SIGNS.test(text) || BARE_ADDRESS.test(text) || LINE_SIGNS.test(text);
}

/** The parser's work grows with the square of the quote and list prefixes of a line, and of the signs in a block. */
function isTooCostly(text: string): boolean {
  if (ENDLESS_PREFIXES.test(text)) return true;
  if (text.length <= MOST_SIGNS_IN_BLOCK) return false;
  const blocks = text.replace(FENCED_CODE, "").split("\n\n");
  return blocks.some((block) => block.replace(/[^*_~[\]]+/g, "").length > MOST_SIGNS_IN_BLOCK);
}

function isDeeperThan(node: Nodes, depth: number): boolean {
  return depth < 0 || ("children" in node && node.children.some((child) => isDeeperThan(child, depth - 1)));
}
