import { $isListItemNode, $isListNode, type ListItemNode } from "@lexical/list";
import { $setBlocksType } from "@lexical/selection";
import {
  $copyNode,
  $createRangeSelection,
  $isElementNode,
  $isLineBreakNode,
  $isTextNode,
  $setSelection,
  type ElementNode,
  type LexicalNode,
  type PointType,
  type RangeSelection,
} from "lexical";
import { blockOf, isBlock } from "../nodes/blocks.ts";

/** Gives the selected stretch of every block a new block of its own; for a mere caret the whole block is replaced. */
export function convertSelectionBlocks(selection: RangeSelection, createBlock: () => ElementNode): ElementNode[] {
  if (selection.isCollapsed()) {
    $setBlocksType(selection, createBlock);
    return [];
  }
  const backward = selection.isBackward();
  const selected = selection.extract().filter((node) => !$isElementNode(node) || (isBlock(node) && node.isEmpty()));
  const stretches = Map.groupBy(selected, (node) => blockOf(node).getKey());
  const blocks = [...stretches.values()].flatMap(([first, ...rest]) =>
    first ? [replaceBlock(isolateStretch(first, rest.at(-1) ?? first), createBlock())] : [],
  );

  const [first, last] = [selected[0], selected.at(-1)];
  // An empty block has been replaced, and its successor is selected in its place.
  const from = $isElementNode(first) ? blocks[0] : first;
  const to = $isElementNode(last) ? blocks.at(-1) : last;
  if (from && to) selectNodes(from, to, backward);
  return blocks;
}

export function selectNodes(first: LexicalNode, last: LexicalNode, backward: boolean): RangeSelection {
  const selection = $createRangeSelection();
  setPointAtEdge(backward ? selection.focus : selection.anchor, first, "start");
  setPointAtEdge(backward ? selection.anchor : selection.focus, last, "end");
  $setSelection(selection);
  return selection;
}

function setPointAtEdge(point: PointType, node: LexicalNode, edge: "start" | "end"): void {
  if ($isTextNode(node)) point.set(node.getKey(), edge === "end" ? node.getTextContentSize() : 0, "text");
  else if ($isElementNode(node)) point.set(node.getKey(), 0, "element");
  else point.set(node.getParentOrThrow().getKey(), node.getIndexWithinParent() + (edge === "end" ? 1 : 0), "element");
}

function isolateStretch(first: LexicalNode, last: LexicalNode): ElementNode {
  if (isBlock(first)) return blockOf(first);
  splitBlockAt(first, "before");
  splitBlockAt(last, "after");
  return blockOf(first);
}

/** Cuts the node's block, and the links on the way up, at one side of the node. */
function splitBlockAt(node: LexicalNode, side: "before" | "after"): void {
  const parent = node.getParentOrThrow();
  const neighbour = side === "before" ? node.getPreviousSibling() : node.getNextSibling();
  // The edge of a block ends the line by itself; a line break left beside it would show as an empty line.
  if (isBlock(parent) && $isLineBreakNode(neighbour)) neighbour.remove();

  const staying = side === "before" ? node.getPreviousSiblings() : [node];
  const moving = side === "before" ? [node, ...node.getNextSiblings()] : node.getNextSiblings();
  if (staying.length > 0 && moving.length > 0) {
    const copy = $copyNode(parent);
    parent.insertAfter(copy, false);
    copy.append(...moving);
  }
  if (!isBlock(parent)) splitBlockAt(node.getParentOrThrow(), side);
}

function replaceBlock(block: ElementNode, successor: ElementNode): ElementNode {
  successor.setFormat(block.getFormatType()).setDirection(block.getDirection());
  if ($isListItemNode(block)) liftOutOfList(block, successor);
  else block.replace(successor, true);
  return successor;
}

function liftOutOfList(item: ListItemNode, successor: ElementNode): void {
  const list = item.getParentOrThrow();
  const following = item.getNextSiblings();
  list.insertAfter(successor, false);
  if ($isListNode(list) && following.length > 0) {
    const start = list.getStart() + item.getIndexWithinParent() + 1;
    const remainder = $copyNode(list).setStart(start);
    successor.insertAfter(remainder, false);
    remainder.append(...following);
  }
  successor.append(...item.getChildren());
  item.remove();
  if (list.isEmpty()) list.remove();
}
