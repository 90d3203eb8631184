import { $createCodeNode, $isCodeNode } from "@lexical/code-core";
import { $createQuoteNode, $isQuoteNode } from "@lexical/rich-text";
import {
  $createParagraphNode,
  $createTextNode,
  $generateNodesFromRawText,
  $getRoot,
  $isElementNode,
  $isTextNode,
  $setTextFormat,
  type ElementNode,
  type LexicalNode,
  type RangeSelection,
  type TextNode,
} from "lexical";
import { blockOf, caretBlock, isBlock, rangeSelection } from "../nodes/blocks.ts";
import { isMentionNode } from "../nodes/MentionNode.ts";
import type { ComposerFormat, FormatState } from "./composerFormats.ts";
import { convertSelectionBlocks, selectNodes } from "./convertSelectionBlocks.ts";

export function formatStateOf(selection: RangeSelection, format: ComposerFormat): FormatState {
  if (format === "quote") return shareOf(selectedBlocks(selection), $isQuoteNode);
  if (format === "code" && $isCodeNode(caretBlock(selection))) return true;
  if (selection.isCollapsed()) return selection.hasFormat(format);
  return shareOf(selectedTextNodes(selection), (node) => node.hasFormat(format));
}

/** Toggles a format; a mixed selection counts as off. Runs inside an update. */
export function applyComposerFormat(format: ComposerFormat): boolean {
  const selection = rangeSelection();
  if (!selection) return false;
  const isOn = formatStateOf(selection, format) === true;

  if (format === "quote") convertSelectionBlocks(selection, isOn ? $createParagraphNode : $createQuoteNode);
  else if (format === "code" && wantsCodeBlock(selection)) toggleCodeBlock(selection);
  else if (format === "code" && !isOn) makeInlineCode(selection);
  else $setTextFormat(selection, { [format]: !isOn });

  // A format at a mere caret changes no node, yet the toolbar has to hear of it.
  $getRoot().markDirty();
  return true;
}

function shareOf<Node>(nodes: Node[], has: (node: Node) => boolean): FormatState {
  const count = nodes.filter(has).length;
  return count > 0 && (count === nodes.length || "mixed");
}

/** Leaves out the nodes that the selection only touches. */
function selectedTextNodes(selection: RangeSelection): TextNode[] {
  const [start, end] = selection.isBackward()
    ? [selection.focus, selection.anchor]
    : [selection.anchor, selection.focus];
  return selection
    .getNodes()
    .filter($isTextNode)
    .filter((node) => {
      const size = node.getTextContentSize();
      const startsAtItsEnd = start.key === node.getKey() && start.offset === size;
      const endsAtItsStart = end.key === node.getKey() && end.offset === 0;
      return size > 0 && !startsAtItsEnd && !endsAtItsStart;
    });
}

function selectedBlocks(selection: RangeSelection): ElementNode[] {
  return selection.isCollapsed() ? [caretBlock(selection)] : selectedTextNodes(selection).map(blockOf);
}

function wantsCodeBlock(selection: RangeSelection): boolean {
  return $isCodeNode(caretBlock(selection)) || selection.getTextContent().includes("\n");
}

function toggleCodeBlock(selection: RangeSelection): void {
  const blocks = selectedBlocks(selection);
  if (blocks.every($isCodeNode)) {
    for (const block of new Set(blocks)) block.replace($createParagraphNode(), true);
    return;
  }
  const backward = selection.isBackward();
  const lines = $generateNodesFromRawText(selection.getTextContent());
  const [code, ...others] = convertSelectionBlocks(selection, () => $createCodeNode());
  const [first, last] = [lines[0], lines.at(-1)];
  if (!code || !first || !last) return;
  code.splice(0, code.getChildrenSize(), lines);
  for (const other of others) other.remove();
  selectNodes(first, last, backward);
}

function makeInlineCode(selection: RangeSelection): void {
  if (selection.isCollapsed()) {
    selection.setFormat(0);
    return $setTextFormat(selection, { code: true });
  }
  const backward = selection.isBackward();
  const texts = selection.extract().filter($isTextNode).map(stripInlineFormatting);
  for (const text of texts) text.setFormat("code");
  const [first, last] = [texts[0], texts.at(-1)];
  if (first && last) selectNodes(first, last, backward).setFormat(first.getFormat());
}

/** Code carries no other format, no link and no mention. */
function stripInlineFormatting(node: TextNode): TextNode {
  const text = isMentionNode(node) ? node.replace($createTextNode(node.getTextContent())) : node;
  unwrapInline(text.getParent());
  return text.setFormat(0).setStyle("");
}

function unwrapInline(element: LexicalNode | null): void {
  if (!$isElementNode(element) || isBlock(element)) return;
  for (const child of element.getChildren()) element.insertBefore(child);
  element.remove();
}
