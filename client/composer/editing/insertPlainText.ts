import { $isTextNode } from "lexical";
import { rangeSelection } from "../nodes/blocks.ts";
import { rawTextNodes } from "../nodes/rawTextNodes.ts";

/** Inserts text as it stands, in the format that the caret has. Runs inside an update. */
export function insertPlainText(text: string): void {
  const selection = rangeSelection();
  if (!selection) return;
  const nodes = rawTextNodes(text);
  for (const node of nodes.filter($isTextNode)) node.setFormat(selection.format).setStyle(selection.style);
  selection.insertNodes(nodes);
}
