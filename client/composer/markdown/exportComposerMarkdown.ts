import { $isCodeNode } from "@lexical/code-core";
import { $isLinkNode } from "@lexical/link";
import { $isListItemNode, $isListNode, type ListItemNode, type ListNode } from "@lexical/list";
import { $isHeadingNode, $isQuoteNode } from "@lexical/rich-text";
import { $getRoot, $isElementNode, $isLineBreakNode, $isParagraphNode, $isTextNode, type LexicalNode } from "lexical";
import type { BlockContent, Heading, List, ListItem, Paragraph, PhrasingContent } from "mdast";
import type { ComposerSnapshot, MentionedUser, MentionRange } from "../../core/messageText/composerSnapshot.ts";
import { isBlock } from "../nodes/blocks.ts";
import { isMentionNode } from "../nodes/MentionNode.ts";
import { isSourceBlock, SourceTextNode } from "../nodes/sourceNodes.ts";
import { TaskMarkerNode } from "../nodes/TaskMarkerNode.ts";
import { composerMarkdownProcessor } from "./composerMarkdownProcessor.ts";
import { mentionToken, mentionTokenBase, mentionTokenPattern } from "./mentionTokens.ts";
import { pruneEmptyContainers } from "./syntaxTree.ts";

/** The mentions met so far; the place of each in the list is the index of its token. */
interface Tokens {
  base: string;
  mentions: MentionedUser[];
}

/** Outermost first. */
const FORMAT_WRAPPERS = [
  { format: "bold", type: "strong" },
  { format: "italic", type: "emphasis" },
  { format: "strikethrough", type: "delete" },
] as const;

/** Anything but words and the punctuation of a sentence. A full stop right before a Latin word may be an address's. */
const MAY_NEED_ESCAPING = /^\P{L}|[^\p{L}\d ,.:;!?()«»—-]|\.[\w.-]|www\./iu;

/** Runs inside a read or an update of the editor. */
export function exportComposerMarkdown(): ComposerSnapshot {
  const root = $getRoot();
  const prose = plainProse(root.getChildren());
  if (prose !== null) return { body: prose, mentions: [] };

  const tokens: Tokens = { base: mentionTokenBase(root.getTextContent()), mentions: [] };
  const children = pruneEmptyContainers(root.getChildren().flatMap((node) => convertBlock(node, tokens)));
  const written = composerMarkdownProcessor.stringify({ type: "root", children });
  return writeMentions(written.replace(/(?<!\n)\n+$/, ""), tokens);
}

/** Most messages are one line that is its own Markdown, and the writer need not be set up for them at every key. */
function plainProse(blocks: LexicalNode[]): string | null {
  const [block] = blocks;
  if (blocks.length > 1 || !$isParagraphNode(block) || block.getChildrenSize() > 1) return null;
  const node = block.getFirstChild();
  if (!$isTextNode(node) || !node.isSimpleText() || node.getFormat() !== 0) return null;
  const text = node.getTextContent();
  return MAY_NEED_ESCAPING.test(text) ? null : text;
}

function convertBlock(node: LexicalNode, tokens: Tokens): BlockContent[] {
  if ($isCodeNode(node) && isSourceBlock(node)) return convertSource(node.getChildren(), tokens);
  if ($isCodeNode(node)) {
    // Whoever types the closing fence and sends has ended the block.
    const value = node.getTextContent().replace(/\n?```$/, "");
    return [{ type: "code", lang: node.getLanguage(), value }];
  }
  if ($isListNode(node)) return [convertList(node, tokens)];
  if ($isQuoteNode(node)) return [{ type: "blockquote", children: convertContainer(node.getChildren(), tokens) }];
  if ($isHeadingNode(node)) {
    const depth = Number(node.getTag().slice(1)) as Heading["depth"];
    return [{ type: "heading", depth, children: convertInline(node.getChildren(), tokens) }];
  }
  return convertContainer($isElementNode(node) && isBlock(node) ? node.getChildren() : [node], tokens);
}

function convertSource(nodes: LexicalNode[], tokens: Tokens): BlockContent[] {
  const value = nodes.map((node) => textOrToken(node, tokens)).join("");
  return [{ type: "paragraph", children: [{ type: "source", value }] }];
}

function convertContainer(nodes: LexicalNode[], tokens: Tokens): BlockContent[] {
  const blocks = runsOf(nodes, isBlock).flatMap((run) =>
    run.matches ? run.nodes.flatMap((node) => convertBlock(node, tokens)) : convertParagraphs(run.nodes, tokens),
  );
  return blocks.length > 0 ? blocks : [{ type: "paragraph", children: [] }];
}

/** One line break stays a hard break, several in a row end the paragraph, and those at the edges are dropped. */
function convertParagraphs(nodes: LexicalNode[], tokens: Tokens): Paragraph[] {
  const paragraphs: Paragraph[] = [];
  let breaks = 0;
  for (const node of convertInline(nodes, tokens)) {
    if (node.type === "break") {
      breaks += 1;
      continue;
    }
    const open = breaks < 2 ? paragraphs.at(-1) : undefined;
    if (open && breaks === 1) open.children.push({ type: "break" });
    if (open) open.children.push(node);
    else paragraphs.push({ type: "paragraph", children: [node] });
    breaks = 0;
  }
  return paragraphs;
}

function convertList(list: ListNode, tokens: Tokens): List {
  const ordered = list.getListType() === "number";
  return { type: "list", ordered, start: list.getStart(), spread: false, children: liftNestedListItems(list, tokens) };
}

/** The editor keeps a sublist in an item of its own; in Markdown it belongs to the item before. */
function liftNestedListItems(list: ListNode, tokens: Tokens): ListItem[] {
  const items: ListItem[] = [];
  for (const node of list.getChildren().filter($isListItemNode)) {
    const item = convertListItem(node, tokens);
    const previous = items.at(-1);
    if (previous && $isListNode(node.getFirstChild())) {
      previous.children.push(...item.children);
      previous.spread ||= item.spread;
    } else items.push(item);
  }
  return items;
}

function convertListItem(item: ListItemNode, tokens: Tokens): ListItem {
  const [first, ...rest] = item.getChildren();
  const marked = first instanceof TaskMarkerNode && startsWithText(rest) ? first.getChecked() : null;
  const children = convertContainer(marked === null ? item.getChildren() : rest, tokens);
  // Without a blank line, text after a sublist or a code block would read as a part of it.
  const spread = children.some(
    (child, index) => index > 0 && child.type === "paragraph" && children[index - 1]?.type !== "paragraph",
  );
  return { type: "listItem", checked: marked ?? item.getChecked() ?? null, spread, children };
}

function startsWithText(nodes: LexicalNode[]): boolean {
  const [run] = runsOf(nodes, isBlock);
  return run !== undefined && !run.matches && run.nodes.some((node) => node.getTextContent().trim() !== "");
}

function convertInline(nodes: LexicalNode[], tokens: Tokens, level = 0): PhrasingContent[] {
  const wrapper = FORMAT_WRAPPERS[level];
  if (!wrapper) return mergeNeighbours(nodes.flatMap((node) => convertLeaf(node, tokens)));

  const runs = runsOf(nodes, (node) => $isTextNode(node) && node.hasFormat(wrapper.format));
  return mergeNeighbours(
    runs.flatMap((run): PhrasingContent[] => {
      const children = convertInline(run.nodes, tokens, level + 1);
      if (!run.matches) return children;
      // "** a**" is not bold in Markdown. Inner wrappers have shed their blanks already, so the edges are plain text.
      const leading = takeBlanks(children[0], /^[ \t]+/);
      const trailing = takeBlanks(children.at(-1), /(?<![ \t])[ \t]+$/);
      const content = mergeNeighbours(children);
      return content.length > 0 ? [leading, wrap(wrapper.type, content), trailing] : [leading, trailing];
    }),
  );
}

/** "***a***" reads as italic around bold; given the other order, the writer would turn to "**_a_**". */
function wrap(type: (typeof FORMAT_WRAPPERS)[number]["type"], children: PhrasingContent[]): PhrasingContent {
  const [only] = children;
  if (type !== "strong" || children.length > 1 || only?.type !== "emphasis") return { type, children };
  return { type: "emphasis", children: [{ type, children: only.children }] };
}

function takeBlanks(node: PhrasingContent | undefined, edge: RegExp): PhrasingContent {
  if (node?.type !== "text") return { type: "text", value: "" };
  const value = edge.exec(node.value)?.[0] ?? "";
  node.value = node.value.replace(edge, "");
  return { type: "text", value };
}

function convertLeaf(node: LexicalNode, tokens: Tokens): PhrasingContent[] {
  if ($isLineBreakNode(node)) return [{ type: "break" }];
  if ($isLinkNode(node)) {
    const children = convertInline(node.getChildren(), tokens);
    return children.length > 0 ? [{ type: "link", url: node.getURL(), title: node.getTitle(), children }] : [];
  }
  if ($isTextNode(node) && node.hasFormat("code")) return [{ type: "inlineCode", value: node.getTextContent() }];
  if (node instanceof SourceTextNode) return [{ type: "source", value: node.getTextContent() }];
  // A very long text keeps its line ends inside its nodes.
  return textOrToken(node, tokens)
    .split(/(\n)/)
    .map((value) => (value === "\n" ? { type: "break" } : { type: "text", value }));
}

function textOrToken(node: LexicalNode, tokens: Tokens): string {
  if (!isMentionNode(node)) return node.getTextContent();
  tokens.mentions.push(node.getMention());
  return mentionToken(tokens.base, tokens.mentions.length - 1);
}

/** Joins neighbours of one kind and leaves out empty texts. */
function mergeNeighbours(nodes: PhrasingContent[]): PhrasingContent[] {
  const merged: PhrasingContent[] = [];
  for (const node of nodes) {
    if ("value" in node && node.value === "") continue;
    const last = merged.at(-1);
    if (last?.type !== node.type || node.type === "link") merged.push(node);
    else if ("value" in last && "value" in node) last.value += node.value;
    else if ("children" in last && "children" in node) {
      last.children = mergeNeighbours([...last.children, ...node.children]);
    } else merged.push(node);
  }
  return merged;
}

function runsOf(nodes: LexicalNode[], test: (node: LexicalNode) => boolean) {
  const runs: { matches: boolean; nodes: LexicalNode[] }[] = [];
  for (const node of nodes) {
    const matches = test(node);
    const open = runs.at(-1);
    if (open?.matches === matches) open.nodes.push(node);
    else runs.push({ matches, nodes: [node] });
  }
  return runs;
}

function writeMentions(written: string, tokens: Tokens): ComposerSnapshot {
  const mentions: MentionRange[] = [];
  let shift = 0;
  const body = written.replace(mentionTokenPattern(tokens.base), (token, index: string, offset: number) => {
    const mention = tokens.mentions[Number(index)];
    if (!mention) return token;
    const text = `@${mention.label.replace(/[\\`*_[\]<>~&]/g, "\\$&")}`;
    mentions.push({ ...mention, start: offset + shift, end: offset + shift + text.length });
    shift += text.length - token.length;
    return text;
  });
  return { body, mentions };
}
