import type { List, Nodes } from "mdast";
import { parseMarkdown } from "../../core/messageText/markdownParserRules.ts";
import { changeOutsideFences } from "../../core/messageText/plusMarkersRules.ts";
import { sourceRange } from "./syntaxTree.ts";

/*
 * Pasted text was rarely written as Markdown, even when it holds a list or an address. Signs that must stay in it
 * travel through the parser as twins from the end of the last private plane.
 */
const TWIN_BASE = 0x10ff00;
const TWINS = /[\u{10ff00}-\u{10ff7f}]/gu;

/** The backtick after it may be the end of a piece of code. */
const BACKSLASH = /\\[!-/:-@[-_{-~]?/;
const SIGNS_INSIDE_WORD = /(?<=[\p{L}\d)\]%.])[*~]+(?=[\p{L}\d(])/u;
/** As in `count(*)`, `logs/*`, `*.*`, `"*.ts"`, `"**\/a"` and `tmp/_a_`. */
const WILDCARD = /(?<=["'])\*+(?=\.\w|\/)|(?<=\()\*(?=\))|(?<=\/)(?:\*(?=[/.])|_)|\*\.\*(?![\p{L}*])/u;
const DUNDER_NAME = /(?<!\w)__[a-z][a-z\d_]{0,40}__(?!\w)/;
/** `^_^`, `*_*`, `>_<` */
const FACE = /(?<eye>[-^*=.;@+~])_+\k<eye>|>_+</;
/** As above an e-mail's signature. Markdown would make a heading of the line before. */
const DRAWN_LINE = /(?<=.\r?\n)(?:-{2,}|=+)(?=\s*$)/;
const ENTITY_START = /&(?=#?\w{1,32};)/;
const LITERAL_SIGNS = new RegExp(
  [BACKSLASH, SIGNS_INSIDE_WORD, WILDCARD, DUNDER_NAME, FACE, DRAWN_LINE, ENTITY_START]
    .map(({ source }) => source)
    .join("|"),
  "gmu",
);

const ITEM_SIGN = /(?<=^[ \t]*)(?:\d+|[-*])(?=\.?[ \t])/gm;
const LIST_ITEM = /^[ \t]*(?:[-*+]|\d+[.)])[ \t]/m;
/** Whoever writes on right below a list has ended it; Markdown would draw that line into the last item. */
const END_OF_LIST = /^[ \t]*(?:[-*]|\d+[.)])[ \t].*\r?\n(?=\S)(?!(?:[-*]|\d+[.)])[ \t])/gm;
/** Markdown would make code of some lines of a program or a letter, and leave the others. */
const INDENT = /^(?: {4}|\t)/gm;

/**
 * By sign, the ends of a typed text that close no format: `120*60*75`, `(2+3)*4*5`, `*.*`, `*** а ***`, `C:\_a_`,
 * `__init__`, and the smileys `*_*` and `^_^ ^_^`.
 */
export const LITERAL_PAIRS = {
  "*": /(?:(?<=[\p{L}\d)\]%/.\\])\*+|(?<!\*)\*(?=[).]|_+\*)|(?<!\*)\*+ )[^*]+\*+$/u,
  "~": /(?<=[\p{L}\d)])~+[^~]+~+$/u,
  _: new RegExp(String.raw`(?:(?<=[\\/]|\p{L})_+[^_]+_+|(?:${FACE.source})[^_]*_+|${DUNDER_NAME.source})$`, "u"),
};

/** Keeps the signs of `\\srv\docs`, `120*60*75`, `__init__` and `&amp;` from being read as Markdown. */
export function protectLiteralSigns(text: string): string {
  return changeOutsideFences(text, protectLines).text.replace(LITERAL_SIGNS, twinsOf);
}

function protectLines(text: string): string {
  return LIST_ITEM.test(text) ? protectNumbers(text).replace(END_OF_LIST, "$&\n") : text.replace(INDENT, twinsOf);
}

/** A list that would be counted anew stays lines: "2., 5." would become "2., 3.", and the next person's "1." a "3.". */
function protectNumbers(text: string): string {
  const lists = parseMarkdown(text)
    ?.children.filter((block) => countsAnew(block, text))
    .map(sourceRange);
  return text.replace(ITEM_SIGN, (sign, at: number) =>
    lists?.some(({ start, end }) => start <= at && at < end) ? twinsOf(sign) : sign,
  );
}

function countsAnew(node: Nodes, text: string): boolean {
  if (!("children" in node)) return false;
  if (node.type === "list" && node.ordered && !keepsNumbers(node, text)) return true;
  return node.children.some((child) => countsAnew(child, text));
}

/** Whoever writes Markdown may begin every line with "1." and leave the counting to it. */
function keepsNumbers(list: List, text: string): boolean {
  const { start, end } = sourceRange(list);
  const numbers = list.children.map((item) => parseInt(text.slice(sourceRange(item).start)));
  const isCounted = numbers.every((number, index) => number === (list.start ?? 1) + index);
  const lines = text.slice(start, end).split("\n");
  return isCounted || lines.every((line) => /^\s*1\./.test(line));
}

function twinsOf(signs: string): string {
  return signs.replace(/./g, (sign) => String.fromCodePoint(TWIN_BASE + sign.charCodeAt(0)));
}

export function restoreLiteralSigns(text: string): string {
  return text.replace(TWINS, (twin) => String.fromCharCode((twin.codePointAt(0) ?? TWIN_BASE) - TWIN_BASE));
}
