import { $createCodeNode, $isCodeNode } from "@lexical/code-core";
import { $createListItemNode, $handleListInsertParagraph, $isListItemNode, $isListNode } from "@lexical/list";
import { $createQuoteNode, $isHeadingNode, $isQuoteNode } from "@lexical/rich-text";
import {
  $createParagraphNode,
  $createRangeSelection,
  $findMatchingParent,
  $generateNodesFromRawText,
  $getRoot,
  $isLineBreakNode,
  $isParagraphNode,
  $isTextNode,
  $setSelection,
  type LexicalNode,
} from "lexical";
import { caretBlock, rangeSelection, setPointAtTextOffset, textBeforePoint } from "../nodes/blocks.ts";
import { createTaskMarkerNode } from "../nodes/TaskMarkerNode.ts";
import { convertSelectionBlocks } from "./convertSelectionBlocks.ts";

// Each rule runs inside an update and tells whether it acted.

/** ">" and a blank make a quote of any line of a paragraph, not only of its first. */
export function quoteLineOnSpace(): boolean {
  const caret = rangeSelection();
  if (!caret?.isCollapsed() || caret.hasFormat("code")) return false;
  const paragraph = caretBlock(caret);
  const before = textBeforePoint(caret.anchor);
  if (!$isParagraphNode(paragraph) || !/(?:^|\n)>$/.test(before)) return false;

  const line = $createRangeSelection();
  const lineEnd = `${paragraph.getTextContent()}\n`.indexOf("\n", before.length);
  setPointAtTextOffset(line.anchor, paragraph, before.length - 1);
  setPointAtTextOffset(line.focus, paragraph, lineEnd);
  const sign = line.anchor.getNode();
  if (!$isTextNode(sign) || sign.hasFormat("code")) return false;

  const { format, style } = caret;
  $setSelection(line);
  const [quote] = convertSelectionBlocks(line, $createQuoteNode);
  const opening = quote?.getFirstDescendant();
  if (!quote || !$isTextNode(opening)) return false;
  if (opening.getTextContentSize() > 1) opening.spliceText(0, 1, "");
  else opening.remove();
  const inside = quote.selectStart();
  inside.setFormat(format);
  inside.setStyle(style);
  return true;
}

/** Who marks or numbers lines by hand types "2." where the list already says so; that goes. */
export function dropTypedMarker(): boolean {
  const caret = rangeSelection();
  if (!caret?.isCollapsed()) return false;
  const item = caretBlock(caret);
  const list = item.getParent();
  // The first has just been made by its own marker.
  if (!$isListItemNode(item) || !$isListNode(list) || !item.getPreviousSibling()) return false;
  const typed = textBeforePoint(caret.anchor);
  const isSaidTwice = list.getListType() === "number" ? typed === `${item.getValue()}.` : /^[-*]$/.test(typed);
  const sign = caret.anchor.getNode();
  if (!isSaidTwice || !$isTextNode(sign)) return false;
  sign.spliceText(0, typed.length, "", true);
  return true;
}

/** "[ ]" or "[x]" and a blank before the words of an item make a task of it. */
export function startTaskOnSpace(): boolean {
  const caret = rangeSelection();
  const item = caret?.isCollapsed() ? caretBlock(caret) : null;
  if (!caret || !$isListItemNode(item)) return false;
  const typed = textBeforePoint(caret.anchor);
  const sign = caret.anchor.getNode();
  if (!/^\[[ xX]\]$/.test(typed) || !$isTextNode(sign) || sign.hasFormat("code")) return false;
  const marker = createTaskMarkerNode(typed !== "[ ]");
  if (sign.getTextContentSize() > typed.length) sign.spliceText(0, typed.length, "").insertBefore(marker);
  else sign.replace(marker);
  marker.selectEnd();
  return true;
}

export function newListItemOnEnter(): boolean {
  const selection = rangeSelection();
  if (!selection || !$isListItemNode(caretBlock(selection))) return false;
  if (!$handleListInsertParagraph()) selection.insertParagraph();
  return true;
}

/** A heading is one line. */
export function endHeadingOnEnter(): boolean {
  const selection = rangeSelection();
  if (!selection || !$isHeadingNode(caretBlock(selection))) return false;
  selection.insertParagraph();
  return true;
}

/** A new line ends a quote. A list or code within it takes new lines of its own, so there an empty one does. */
export function exitQuoteWithParagraph(atDocumentEnd: boolean): boolean {
  const selection = rangeSelection();
  const block = atDocumentEnd ? $getRoot().getLastChild() : selection && caretBlock(selection);
  const quote = block && $findMatchingParent(block, $isQuoteNode);
  const isWithin = !block?.is(quote);
  if (!quote || (isWithin && block.getTextContent() !== "")) return false;
  continueAfter(quote);
  if (isWithin) block.remove();
  return true;
}

/** The editor's own shortcut waits for a blank behind the fence, which hardly anybody types. */
export function startCodeBlockAtFence(): boolean {
  const caret = rangeSelection();
  if (!caret?.isCollapsed()) return false;
  const paragraph = caretBlock(caret);
  const before = textBeforePoint(caret.anchor);
  // Only the first: another one closes what has stayed text.
  const start = before.indexOf("```");
  const [fence, language] = /^```([\w-]*) ?$/.exec(before.slice(start)) ?? [];
  const standsFree = ["", "\n", " "].includes(before.charAt(start - 1));
  if (!fence || !standsFree || !$isParagraphNode(paragraph) || paragraph.getTextContent() !== before) return false;
  setPointAtTextOffset(caret.anchor, paragraph, start);
  const [code] = convertSelectionBlocks(caret, () => $createCodeNode(language));
  code?.clear().selectStart();
  return true;
}

/** Out of a code block leads its closing fence, and for those who type none a third new line, since Enter sends. */
export function exitCodeBlock(): boolean {
  const caret = rangeSelection();
  const code = caret?.isCollapsed() ? caretBlock(caret) : null;
  if (!caret || !$isCodeNode(code) || textBeforePoint(caret.anchor) !== code.getTextContent()) return false;
  const [lineEnd, last] = code.getChildren().slice(-2);
  if (!$isLineBreakNode(lineEnd) || !last || !["\n", "```"].includes(last.getTextContent())) return false;
  lineEnd.remove();
  last.remove();
  continueAfter(code);
  return true;
}

export function appendQuoteBlock(text: string): void {
  const root = $getRoot();
  const last = root.getLastChild();
  const quote = $createQuoteNode().append(...$generateNodesFromRawText(text));
  if ($isParagraphNode(last) && last.isEmpty()) last.replace(quote);
  else root.append(quote);
  continueAfter(quote);
}

/** In a list with the next point: out of a paragraph within this one, no new line would lead. */
function continueAfter(block: LexicalNode): void {
  const item = block.getParent();
  const next = $isListItemNode(item)
    ? item.insertAfter($createListItemNode())
    : block.insertAfter($createParagraphNode());
  next.selectStart();
}
