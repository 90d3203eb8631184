import type { Root } from "mdast";
import remarkGfm from "remark-gfm";
import remarkParse from "remark-parse";
import { unified } from "unified";

const parser = unified().use(remarkParse).use(remarkGfm).freeze();

const INLINE_SIGNS = /[\\`*_~[<&|\r\t\0\uFEFF]/;
const BARE_ADDRESS = /:\/\/|www\.|[\w.+-]@/i;
/** The start of a block, or white space that the parser would drop. */
const LINE_SIGNS = /^[ #>+=:-]|^\d+[.)]| $|^$/m;

export function parseMarkdown(text: string): Root {
  return parser.parse(text);
}

/** False promises that parsing would give one paragraph with exactly this text, so the parser can be skipped. */
export function hasMarkdownSigns(text: string): boolean {
  return INLINE_SIGNS.test(text) || BARE_ADDRESS.test(text) || LINE_SIGNS.test(text);
}
