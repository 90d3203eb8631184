import type { Nodes } from "mdast";
import { unescapeMarkdown } from "./markdownParserRules.ts";
import { readMarkdown } from "./readMarkdown.ts";

/** The text for other programs: as it was typed, without the backslashes and blanks by which its signs stay signs. */
export function typedText(body: string): string {
  const tree = readMarkdown(body);
  const code = tree && soleCode(tree);
  if (code) return code;
  let text = "";
  let end = 0;
  for (const piece of tree ? verbatimPieces(tree, body) : []) {
    text += unescapeMarkdown(body.slice(end, piece.start)) + piece.text;
    end = piece.end;
  }
  return text + unescapeMarkdown(body.slice(end));
}

/** What is only code goes into an editor or a terminal, where its backticks would do harm. */
function soleCode(node: Nodes): string | undefined {
  if (node.type === "code" || node.type === "inlineCode") return node.value;
  const [child, ...others] = "children" in node ? node.children : [];
  return child && others.length === 0 ? soleCode(child) : undefined;
}

/** Code, and addresses that are written as links to themselves. The parser tells of some links not where they are. */
function verbatimPieces(node: Nodes, body: string): { start: number; end: number; text: string }[] {
  const start = node.position?.start.offset;
  const end = node.position?.end.offset;
  if (start !== undefined && end !== undefined) {
    if (node.type === "code" || node.type === "inlineCode" || node.type === "html") {
      return [{ start, end, text: body.slice(start, end) }];
    }
    const label = node.type === "link" && node.children[0];
    const text = label && label.type === "text" && label.value;
    if (text && ["", "mailto:", "http://"].includes(node.url.replace(text, ""))) return [{ start, end, text }];
  }
  return "children" in node ? node.children.flatMap((child) => verbatimPieces(child, body)) : [];
}
