import type { Nodes } from "mdast";
import { unescapeMarkdown } from "./markdownParserRules.ts";
import { readMarkdown } from "./readMarkdown.ts";

/** The text for other programs: as it was typed, without the backslashes and blanks by which its signs stay signs. */
export function typedText(body: string): string {
  const tree = readMarkdown(body);
  if (!tree) return unescapeMarkdown(body);
  let text = "";
  let end = 0;
  for (const piece of literalPieces(tree, body)) {
    text += body.slice(end, piece.start) + piece.text;
    end = piece.end;
  }
  return text + body.slice(end);
}

function literalPieces(node: Nodes, body: string): { start: number; end: number; text: string }[] {
  const start = node.position?.start.offset ?? 0;
  const end = node.position?.end.offset ?? start;
  if (node.type === "text" || node.type === "break") {
    return [{ start, end, text: unescapeMarkdown(body.slice(start, end)) }];
  }
  if (!("children" in node)) return [];
  const [label] = node.children;
  const isBareAddress = node.type === "link" && label?.type === "text" && label.value === node.url;
  return isBareAddress
    ? [{ start, end, text: node.url }]
    : node.children.flatMap((child) => literalPieces(child, body));
}
