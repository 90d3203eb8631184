import { $isCodeNode } from "@lexical/code-core";
import { $handleListInsertParagraph, $isListItemNode, $isListNode } from "@lexical/list";
import { $createQuoteNode, $isQuoteNode } from "@lexical/rich-text";
import {
  $createLineBreakNode,
  $createParagraphNode,
  $createRangeSelection,
  $createTextNode,
  $generateNodesFromRawText,
  $getRoot,
  $isLineBreakNode,
  $isParagraphNode,
  $isTextNode,
  $setSelection,
  type LexicalNode,
} from "lexical";
import { caretBlock, isBlock, rangeSelection, setPointAtTextOffset, textBeforePoint } from "../nodes/blocks.ts";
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

/**
 * Who numbers lines by hand types "2." where the list already says so; that goes. After any other number the list would
 * go on counting, so it becomes lines. A year is no number of a line.
 */
export function followTypedMarker(): boolean {
  const caret = rangeSelection();
  if (!caret?.isCollapsed()) return false;
  const item = caretBlock(caret);
  const list = item.getParent();
  // The first has just been made by its own marker.
  if (!$isListItemNode(item) || !$isListNode(list) || !item.getPreviousSibling()) return false;
  const typed = textBeforePoint(caret.anchor);
  const isNumbered = list.getListType() === "number";
  const sign = caret.anchor.getNode();
  if (!$isTextNode(sign) || !(isNumbered ? /^\d{1,3}\.$/ : /^[-*]$/).test(typed)) return false;
  if (!isNumbered || typed === `${item.getValue()}.`) {
    sign.spliceText(0, typed.length, "", true);
    return true;
  }
  const items = list.getChildren().filter($isListItemNode);
  if ($isListItemNode(list.getParent()) || items.some((each) => each.getChildren().some(isBlock))) return false;
  const lines = items.flatMap((each) => [
    $createLineBreakNode(),
    $createTextNode(each.is(item) ? "" : `${each.getValue()}. `),
    ...each.getChildren(),
  ]);
  list.replace($createParagraphNode().append(...lines.slice(1)));
  caret.insertText(" ");
  return true;
}

export function newListItemOnEnter(): boolean {
  const selection = rangeSelection();
  if (!selection || !$isListItemNode(caretBlock(selection))) return false;
  if (!$handleListInsertParagraph()) selection.insertParagraph();
  return true;
}

export function exitQuoteWithParagraph(atDocumentEnd: boolean): boolean {
  const selection = rangeSelection();
  const block = atDocumentEnd ? $getRoot().getLastChild() : selection && caretBlock(selection);
  if (!$isQuoteNode(block)) return false;
  continueAfter(block);
  return true;
}

/** Enter sends, so a third new line at the end of a code block is the only way to write on below it. */
export function exitCodeBlockOnBlankLines(): boolean {
  const caret = rangeSelection();
  const code = caret?.isCollapsed() ? caretBlock(caret) : null;
  if (!caret || !$isCodeNode(code) || textBeforePoint(caret.anchor) !== code.getTextContent()) return false;
  const blankLines = code.getChildren().slice(-2).filter($isLineBreakNode);
  if (blankLines.length < 2) return false;
  for (const line of blankLines) line.remove();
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

function continueAfter(block: LexicalNode): void {
  block.insertAfter($createParagraphNode()).selectStart();
}
