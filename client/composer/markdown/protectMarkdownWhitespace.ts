import type { Nodes, Parents, Root } from "mdast";
import { hasMarkdownSigns, parseMarkdown } from "../../core/messageText/markdownParserRules.ts";
import { escapeListPlusMarker } from "../../core/messageText/plusMarkersRules.ts";
import { restoreLiteralSigns } from "./literalSigns.ts";
import { sourceRange, walkTree } from "./syntaxTree.ts";

/*
 * Blanks that the parser would swallow travel through it as these two rare spaces. Unlike "&#32;" they end a bare
 * address instead of becoming a part of it. Unicode gives each an exact twin, which stands in for a genuine one.
 */
const KEPT_SPACE = "\u2000";
const KEPT_TAB = "\u2001";

const BRACKET_NUMBER_MARKER = /^([ \t>]*\d+)\)(?=\s)/;

/** Keeps typed blanks through parsing, and keeps "+" and "1)" from starting lists. */
export function protectMarkdownWhitespace(markdown: string): string {
  const normalized = markdown.replace(/\r\n?/g, "\n").replace(/[\u2000\u2001]/g, (space) => space.normalize());
  // The markers go first: which blanks are swallowed depends on whether their line is in a list.
  const text = escapeForeignListMarkers(normalized);
  const tree = parseMarkdown(text);
  if (!tree) return normalized;
  const kept = new Set<number>();

  walkTree(tree, (node, parent) => {
    const { start, end } = sourceRange(node);
    if (node.type === "inlineCode") for (let offset = start; offset < end; offset++) kept.delete(offset);
    for (const [from, to] of swallowedBlanks(text, node, parent)) {
      for (let offset = from; offset < to; offset++) kept.add(offset);
    }
  });
  for (let offset = text.length - 1; text[offset] === " "; offset--) kept.add(offset);

  return mapLinesOutsideCode(text, tree, (line, lineStart) =>
    line.replace(/[ \t]/g, (blank, column: number) => {
      if (!kept.has(lineStart + column)) return blank;
      return blank === " " ? KEPT_SPACE : KEPT_TAB;
    }),
  );
}

export function restoreProtectedText(text: string): string {
  return restoreLiteralSigns(text).replaceAll(KEPT_SPACE, " ").replaceAll(KEPT_TAB, "\t");
}

/** Whether a text is more than plain paragraphs. */
export function hasMarkdownStructure(text: string): boolean {
  if (!hasMarkdownSigns(text)) return false;
  const children = parseMarkdown(protectMarkdownWhitespace(text))?.children ?? [];
  return children.some((block) => block.type !== "paragraph" || block.children.some(({ type }) => type !== "text"));
}

function escapeForeignListMarkers(text: string): string {
  const escape = (line: string) => escapeListPlusMarker(line).replace(BRACKET_NUMBER_MARKER, "$1\\)");
  if (text.split("\n").every((line) => escape(line) === line)) return text;
  const tree = parseMarkdown(text);
  return tree ? mapLinesOutsideCode(text, tree, escape) : text;
}

function mapLinesOutsideCode(text: string, tree: Root, change: (line: string, lineStart: number) => string): string {
  const codeBlocks: { start: number; end: number }[] = [];
  walkTree(tree, (node, parent) => {
    if (node.type === "code" || (node.type === "html" && parent?.type === "root")) codeBlocks.push(sourceRange(node));
  });
  return text.replace(/[^\n]+/g, (line, lineStart: number) => {
    const inCode = codeBlocks.some(({ start, end }) => start < lineStart + line.length && end > lineStart);
    return inCode ? line : change(line, lineStart);
  });
}

function* swallowedBlanks(text: string, node: Nodes, parent?: Parents): Generator<[from: number, to: number]> {
  const { start, end } = sourceRange(node);
  const lineStart = start - ((node.position?.start.column ?? 1) - 1);

  if (node.type === "break" && text[start] === " ") yield [start, text.indexOf("\n", start) - 2];
  if (node.type !== "paragraph") return;

  let contentEnd = end;
  while (text[contentEnd - 1] === " " || text[contentEnd - 1] === "\t") contentEnd--;
  yield [contentEnd, end];

  if (parent?.type === "root") {
    for (const { index, 0: blanks } of text.slice(lineStart, end).matchAll(/^[ \t]+/gm)) {
      yield [lineStart + index, lineStart + index + blanks.length];
    }
  } else if (parent?.type === "listItem" && /^ *$/.test(text.slice(lineStart, start))) {
    const marker = /^(?:[-*+]|\d+[.)])[ \t]*/.exec(text.slice(sourceRange(parent).start, start))?.[0] ?? "";
    yield [lineStart + (parent.position?.start.column ?? 1) - 1 + marker.length, start];
  }
}
