import { $isListItemNode, $isListNode, type ListNode } from "@lexical/list";
import {
  $createParagraphNode,
  $createTextNode,
  $isParagraphNode,
  type LexicalNode,
  type RangeSelection,
} from "lexical";
import { flattenParagraphs, importComposerMarkdown } from "../markdown/importComposerMarkdown.ts";
import { blockOf, caretBlock, rangeSelection, selectionInCode } from "../nodes/blocks.ts";
import { insertPlainText } from "./insertPlainText.ts";

/** Runs inside an update. Inside code, Markdown signs mean nothing and go in as they are. */
export function insertMarkdownAtSelection(markdown: string): void {
  if (selectionInCode()) insertPlainText(markdown);
  else insertBlocksAtSelection(importComposerMarkdown({ body: markdown, mentions: [] }));
}

export function insertBlocksAtSelection(blocks: LexicalNode[]): void {
  const selection = rangeSelection();
  if (!selection || blocks.length === 0) return;
  const [first] = blocks;
  const list = listAround(selection);
  // Words go into the line, which may be a heading.
  if (blocks.length === 1 && $isParagraphNode(first)) selection.insertNodes(first.getChildren());
  else if (list) insertIntoList(selection, list, blocks);
  else insertAsBlocks(selection, blocks);
}

function listAround(selection: RangeSelection): ListNode | null {
  const item = caretBlock(selection);
  const list = $isListItemNode(item) ? item.getParent() : null;
  return $isListNode(list) && list.is(blockOf(selection.focus.getNode()).getParent()) ? list : null;
}

function insertIntoList(selection: RangeSelection, list: ListNode, blocks: LexicalNode[]): void {
  const [first] = blocks;
  if (blocks.length === 1 && $isListNode(first) && first.getListType() === list.getListType()) {
    return selection.insertNodes(blocks);
  }
  // The editor's own insertion would end the list at the first block, so the content takes an empty text's place.
  const place = $createTextNode("");
  selection.insertNodes([place]);
  const nodes = flattenParagraphs(blocks);
  for (const node of nodes) place.insertBefore(node);
  place.remove();
  nodes.at(-1)?.selectEnd();
}

/** The editor merges the outermost inserted blocks into the text around the caret; spare paragraphs take that blow. */
function insertAsBlocks(selection: RangeSelection, blocks: LexicalNode[]): void {
  const last = blocks.at(-1);
  const leading = $isParagraphNode(blocks[0]) ? null : $createParagraphNode();
  const trailing = $isParagraphNode(last) ? null : $createParagraphNode();
  selection.insertNodes([leading, ...blocks, trailing].filter((block) => block !== null));
  leading?.remove();
  if (!trailing) return;
  if (trailing.isEmpty()) trailing.remove();
  if (last?.isAttached()) last.selectEnd();
}
