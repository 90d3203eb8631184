import { $createLineBreakNode, $createTextNode, $generateNodesFromRawText, type LexicalNode } from "lexical";

const MOST_SEPARATE_LINES = 1000;
/** Some hundred lines, and the line end after them. A stretch neither begins nor ends with an empty line. */
const STRETCH = /([^]{500}[^]*?[^\n])\n(?=[^\n])|([^]+)/g;

/**
 * The nodes of a text as it stands. With a node for every line and tab, taking in a long log would hold the page for
 * many seconds, so there a text node holds many lines.
 */
export function rawTextNodes(text: string): LexicalNode[] {
  if (text.split(/[\n\t]/, MOST_SEPARATE_LINES + 1).length <= MOST_SEPARATE_LINES)
    return $generateNodesFromRawText(text);
  return [...text.replaceAll("\r\n", "\n").matchAll(STRETCH)].flatMap(([, lines, rest = ""]) => {
    if (lines) return [$createTextNode(lines), $createLineBreakNode()];
    // The caret finds no place after a line end that closes a text node.
    return rest.endsWith("\n") ? [$createTextNode(rest.slice(0, -1)), $createLineBreakNode()] : [$createTextNode(rest)];
  });
}
