import type { Nodes, Parents } from "mdast";
import { hasMarkdownSigns, parseMarkdown } from "./markdownParser.ts";
import { escapeMarkdownForPreview } from "./plusMarkers.ts";

const CITATION_COMMENT = /^\s*<!--\s*velmo-cite:[A-Za-z0-9._:-]+\s*-->\s*$/;
const SPACED_PARENTS = new Set(["root", "blockquote", "list", "listItem", "table", "tableRow"]);

/** A message body as one line, for lists and notifications. */
export function markdownPlainText(text: string): string {
  const flat = hasMarkdownSigns(text) ? markdownAstToText(parseMarkdown(escapeMarkdownForPreview(text))) : text;
  return flat.replace(/\s+/g, " ").trim();
}

export function markdownAstToText(node: Nodes): string {
  switch (node.type) {
    case "text":
    case "inlineCode":
      return node.value;
    case "code":
      return " код ";
    case "break":
    case "thematicBreak":
      return " ";
    case "footnoteDefinition":
      return "";
    case "html":
      return CITATION_COMMENT.test(node.value) ? "" : node.value;
    case "image":
    case "imageReference":
      return node.alt ?? "";
    case "link": {
      const text = childrenText(node);
      const leadsBackToQuote = text === "↩" && node.url.startsWith("velmo-message:");
      return leadsBackToQuote ? "" : text;
    }
    default:
      return "children" in node ? childrenText(node) : "";
  }
}

function childrenText(node: Parents): string {
  return node.children.map(markdownAstToText).join(SPACED_PARENTS.has(node.type) ? " " : "");
}
