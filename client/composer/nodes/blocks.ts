import { $isCodeNode } from "@lexical/code-core";
import {
  $getSelection,
  $isElementNode,
  $isLineBreakNode,
  $isRangeSelection,
  $isTextNode,
  type ElementNode,
  type LexicalNode,
  type PointType,
  type RangeSelection,
} from "lexical";

export function isBlock(node: LexicalNode | null | undefined): boolean {
  return $isElementNode(node) && !node.isInline();
}

export function blockOf(node: LexicalNode): ElementNode {
  return $isElementNode(node) && !node.isInline() ? node : blockOf(node.getParentOrThrow());
}

export function rangeSelection(): RangeSelection | null {
  const selection = $getSelection();
  return $isRangeSelection(selection) ? selection : null;
}

export function caretBlock(selection: RangeSelection): ElementNode {
  return blockOf(selection.anchor.getNode());
}

export function selectionInCode(): boolean {
  const selection = rangeSelection();
  return selection !== null && (selection.hasFormat("code") || $isCodeNode(caretBlock(selection)));
}

/** Nothing where text is selected. */
export function textBeforeCaret(): string {
  const selection = rangeSelection();
  return selection?.isCollapsed() ? textBeforePoint(selection.anchor) : "";
}

/** The text from the start of the point's block up to the point; a line break reads as "\n". */
export function textBeforePoint(point: PointType): string {
  let node: LexicalNode = point.getNode();
  let text = $isElementNode(node)
    ? textOf(node.getChildren().slice(0, point.offset))
    : node.getTextContent().slice(0, point.offset);
  for (; !isBlock(node); node = node.getParentOrThrow()) text = textOf(node.getPreviousSiblings()) + text;
  return text;
}

/** Between two nodes the point goes to the start of the later one, so that it stands in the character's own node. */
export function setPointAtTextOffset(point: PointType, element: ElementNode, offset: number): void {
  let left = offset;
  for (const [index, child] of element.getChildren().entries()) {
    const size = child.getTextContentSize();
    if (left >= size) {
      left -= size;
      continue;
    }
    if ($isTextNode(child)) point.set(child.getKey(), left, "text");
    else if ($isElementNode(child)) setPointAtTextOffset(point, child, left);
    else if ($isLineBreakNode(child)) point.set(element.getKey(), index, "element");
    return;
  }
  point.set(element.getKey(), element.getChildrenSize(), "element");
}

function textOf(nodes: LexicalNode[]): string {
  return nodes.map((node) => node.getTextContent()).join("");
}
