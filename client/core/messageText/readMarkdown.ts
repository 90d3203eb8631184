import type { Definition, Nodes, Root } from "mdast";
import { parseMarkdown } from "./markdownParserRules.ts";

const ADDRESS = /^(?:[a-z][\w+.-]*:|[/#])/i;
/** Every other word of a text can be a link that repeats it. */
const LONGEST_DEFINITION = 2000;

/**
 * The tree that a reader is shown. To the parser "[важно]: завтра" defines a link and is invisible; here only a
 * definition that gives an address to a link is, and all others are the words that they were written as.
 */
export function readMarkdown(text: string, budget?: number): Root | null {
  const tree = parseMarkdown(text, budget);
  if (!tree || !text.includes("]:")) return tree;

  const nodes = descendants(tree);
  const addressed = new Set(nodes.map((node) => node.type === "definition" && givesAddress(node) && node.identifier));
  const linked = new Set(nodes.map((node) => "referenceType" in node && node.identifier));
  for (const node of nodes) {
    if (node.type !== "definition" && !("referenceType" in node)) continue;
    const isAddressed = node.type === "definition" ? givesAddress(node) : addressed.has(node.identifier);
    if (isAddressed && linked.has(node.identifier)) continue;
    const words = { type: "text", value: text.slice(node.position?.start.offset, node.position?.end.offset) };
    Object.assign(node, node.type === "definition" ? { type: "paragraph", children: [words] } : words);
  }
  return tree;
}

export function givesAddress({ url, title }: Pick<Definition, "url" | "title">): boolean {
  return ADDRESS.test(url) && url.length + (title?.length ?? 0) <= LONGEST_DEFINITION;
}

export function descendants(node: Nodes): Nodes[] {
  return "children" in node ? node.children.flatMap((child) => [child, ...descendants(child)]) : [];
}
