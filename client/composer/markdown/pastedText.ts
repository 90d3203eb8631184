import type { List, RootContent } from "mdast";
import { parseMarkdown } from "../../core/messageText/markdownParserRules.ts";
import { changeOutsideFences } from "../../core/messageText/plusMarkersRules.ts";
import { descendants } from "../../core/messageText/readMarkdown.ts";
import { protectLiteralSigns, twinsOf } from "./literalSigns.ts";
import { sourceRange } from "./syntaxTree.ts";

const ITEM = String.raw`^[ \t]*(?:[-*]|\d+[.)])[ \t]`;
const LIST = new RegExp(ITEM, "m");
const ITEM_SIGN = /(?<=^[ \t]*)(?:\d+|[-*])(?=\.?[ \t])/gm;
/** Whoever writes on right below a list has ended it; Markdown would draw that line into the last item. */
const END_OF_LIST = new RegExp(String.raw`${ITEM}.*\n(?=\S)(?!${ITEM})`, "gm");
/** So has whoever answers right below a quotation. */
const END_OF_QUOTE = /^>.*\n(?=[^>\s])/gm;
/** Markdown would make code of some lines of a program or a letter, and leave the others. */
const INDENT = /^(?: {4}|\t)/gm;
/** In "200 руб.*" the star is a twin by now, and "* без НДС" below is its note, no list. */
const NOTED = new RegExp(`${twinsOf("*")}(?!\\S)`, "u");
const NOTE_SIGN = /^\*(?=[ \t])/gm;

/** Pasted text was rarely written as Markdown, even when it holds a list or an address. */
export function protectPastedText(text: string): string {
  return changeOutsideFences(text.replace(/\r\n?/g, "\n"), (prose) => protectLines(protectLiteralSigns(prose))).text;
}

function protectLines(text: string): string {
  const prose = NOTED.test(text) ? text.replace(NOTE_SIGN, twinsOf) : text;
  const lines = prose.replace(END_OF_QUOTE, "$&\n");
  if (!LIST.test(lines)) return lines.replace(INDENT, twinsOf);
  const blocks = parseMarkdown(lines)?.children ?? [];
  const changed = blocks.reduceRight((rest, block) => {
    const { start, end } = sourceRange(block);
    return rest.slice(0, start) + protectBlock(block, lines) + rest.slice(end);
  }, lines);
  return changed.replace(END_OF_LIST, "$&\n");
}

function protectBlock(block: RootContent, text: string): string {
  const { start, end } = sourceRange(block);
  const source = text.slice(start, end);
  // Notes and contracts indent whole lists, which makes them code.
  if (block.type === "code" && block.value.search(LIST) === 0) return protectLines(source.replace(INDENT, ""));
  // A list that would be counted anew stays lines: "2., 5." would become "2., 3.", and the next person's "1." a "3.".
  const isMiscounted = [block, ...descendants(block)].some((node) => node.type === "list" && !keepsNumbers(node, text));
  return isMiscounted ? source.replace(ITEM_SIGN, twinsOf) : source;
}

/** Whoever writes Markdown may begin every line with "1." and leave the counting to it. */
function keepsNumbers(list: List, text: string): boolean {
  const { start, end } = sourceRange(list);
  const numbers = list.children.map((item) => parseInt(text.slice(sourceRange(item).start)));
  const isCounted = numbers.every((number, index) => number === (list.start ?? 1) + index);
  const lines = text.slice(start, end).split("\n");
  return !list.ordered || isCounted || lines.every((line) => /^\s*1\./.test(line));
}
