import type { Nodes, Parents } from "mdast";
import { changesWords, hasMarkdownSigns, MESSAGE_BUDGET, unescapeMarkdown } from "./markdownParserRules.ts";
import { escapeMarkdownForPreview } from "./plusMarkersRules.ts";
import { readMarkdown } from "./readMarkdown.ts";

const CITATION_COMMENT = /^\s*<!--\s*velmo-cite:[A-Za-z0-9._:-]+\s*-->\s*$/;
const SPACED_PARENTS = new Set(["root", "blockquote", "list", "listItem", "table", "tableRow"]);

/** Like **this**: it stands apart from other words, and nothing else is marked in it. */
const MARKED_PHRASE = /(?<![^\s("«])(\*\*|__|~~|[*_`])(?=[\p{L}\d])([^*_~`\\[<&|\n]*[\p{L}\d])\1(?![^\s.,:;!?)"»])/gu;

/** Far more than any preview has room for, also when most of it is an address or markup. */
const PREVIEW_SOURCE_LENGTH = 1000;
/** A list shows dozens of previews at once. */
const PREVIEW_BUDGET = MESSAGE_BUDGET / 25;

/** The beginning of a message body as one line, for lists and notifications. */
export function markdownPlainText(body: string): string {
  const text = previewSource(body);
  // A start would otherwise wait for the parser, whose first run takes longest.
  const bare = text.replace(MARKED_PHRASE, "$2");
  // An address takes in the signs beside it.
  const needsParser = bare === text ? changesWords(text) : hasMarkdownSigns(bare);
  const tree = needsParser && readMarkdown(escapeMarkdownForPreview(text), PREVIEW_BUDGET);
  const flat = tree ? markdownAstToText(tree) : unescapeMarkdown(bare);
  return flat.replace(/\s+/g, " ").trim();
}

/** The browser lays out all that it is given, shown or not. */
export function previewSource(text: string): string {
  return text.slice(0, PREVIEW_SOURCE_LENGTH).replace(/[\uD800-\uDBFF]$/, "");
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
    case "list": {
      // "3. нет" answers the third question, and "15." is an answer by itself.
      const sign = (index: number) => (node.ordered ? `${(node.start ?? 1) + index}. ` : "");
      return node.children.map((item, index) => sign(index) + childrenText(item)).join(" ");
    }
    default:
      return "children" in node ? childrenText(node) : "";
  }
}

function childrenText(node: Parents): string {
  return node.children.map(markdownAstToText).join(SPACED_PARENTS.has(node.type) ? " " : "");
}
