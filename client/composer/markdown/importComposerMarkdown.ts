import { $createCodeNode } from "@lexical/code-core";
import { $createLinkNode } from "@lexical/link";
import { $createListItemNode, $createListNode, type ListItemNode } from "@lexical/list";
import { $createHeadingNode, $createQuoteNode } from "@lexical/rich-text";
import {
  $createLineBreakNode,
  $createParagraphNode,
  $isParagraphNode,
  $isTextNode,
  type ElementNode,
  type LexicalNode,
  type TextFormatType,
} from "lexical";
import type { Definition, ListItem, Nodes, Root, RootContent } from "mdast";
import { parseMarkdown, unescapeMarkdown } from "../../core/messageText/markdownParserRules.ts";
import type { ComposerSnapshot, MentionedUser } from "../../core/messageText/composerSnapshot.ts";
import { createMentionNode } from "../nodes/MentionNode.ts";
import { rawTextNodes } from "../nodes/rawTextNodes.ts";
import { createSourceBlock, createSourceText } from "../nodes/sourceNodes.ts";
import { createTaskMarkerNode } from "../nodes/TaskMarkerNode.ts";
import { locateMention, MOST_MENTIONS } from "../../core/messageText/locateMention.ts";
import { givesAddress } from "../../core/messageText/readMarkdown.ts";
import { mentionToken, mentionTokenBase, mentionTokenPattern } from "./mentionTokens.ts";
import { protectMarkdownWhitespace, restoreProtectedText } from "./protectMarkdownWhitespace.ts";
import { pruneEmptyContainers, sourceRange, walkTree } from "./syntaxTree.ts";

interface Source {
  /** The text that was parsed, with tokens in place of mentions. */
  text: string;
  tokenPattern: RegExp;
  mentions: MentionedUser[];
  /** The first definition of each identifier. */
  definitions: Map<string, Definition>;
  /** Where the definitions start whose addresses live on in links. */
  absorbedDefinitions: Set<number>;
}

const WRAPPER_FORMATS = { strong: "bold", emphasis: "italic", delete: "strikethrough" } as const;
/** Signs that the composer writes only as markup: in plain words it escapes them. */
const MARKUP = /[*`[]|^[|>#-]/m;

/** Runs inside an update. What the editor cannot show (tables, rules, HTML, pictures) stays as its source text. */
export function importComposerMarkdown(snapshot: ComposerSnapshot): ElementNode[] {
  if (snapshot.body === "") return [];
  const base = mentionTokenBase(snapshot.body);
  const { body, mentions } = substituteTokens(snapshot, base);
  const text = protectMarkdownWhitespace(body);
  const tree = parseMarkdown(text);
  const source = { text, tokenPattern: mentionTokenPattern(base), mentions, ...collectDefinitions(tree) };
  return tree ? convertBlocks(pruneEmptyContainers(tree.children), source) : [unparsedBlock(source)];
}

/** A text too costly to parse goes back as it came: as the plain words that it is, or else as source. */
function unparsedBlock(source: Source): ElementNode {
  const isPlain = !MARKUP.test(source.text.replace(/\\./g, " "));
  const block = isPlain ? $createParagraphNode() : createSourceBlock();
  return block.splice(0, 0, textWithMentions(isPlain ? unescapeMarkdown(source.text) : source.text, source));
}

function substituteTokens(snapshot: ComposerSnapshot, base: string) {
  const located = snapshot.mentions
    .slice(0, MOST_MENTIONS)
    .flatMap((mention) => {
      const range = locateMention(snapshot.body, mention);
      return range ? [{ ...mention, ...range }] : [];
    })
    .sort((a, b) => a.start - b.start);

  const mentions: MentionedUser[] = [];
  let body = "";
  let taken = 0;
  for (const mention of located) {
    if (mention.start < taken) continue;
    body += snapshot.body.slice(taken, mention.start) + mentionToken(base, mentions.length);
    mentions.push(mention);
    taken = mention.end;
  }
  return { body: body + snapshot.body.slice(taken), mentions };
}

function collectDefinitions(tree: Root | null) {
  const definitions = new Map<string, Definition>();
  const usedByLinks = new Set<string>();
  const usedBySource = new Set<string>();
  const noteUseBySource = (node: Nodes) => "referenceType" in node && usedBySource.add(node.identifier);
  walkTree(tree ?? { type: "root", children: [] }, (node) => {
    if (node.type === "definition" && givesAddress(node) && !definitions.has(node.identifier))
      definitions.set(node.identifier, node);
    if (node.type === "linkReference") usedByLinks.add(node.identifier);
    if (["imageReference", "table", "footnoteDefinition"].includes(node.type)) walkTree(node, noteUseBySource);
  });
  const absorbed = [...definitions.values()].filter(
    ({ identifier }) => usedByLinks.has(identifier) && !usedBySource.has(identifier),
  );
  return { definitions, absorbedDefinitions: new Set(absorbed.map((node) => sourceRange(node).start)) };
}

function convertBlocks(nodes: RootContent[], source: Source): ElementNode[] {
  return nodes.flatMap((node) => convertBlock(node, source) ?? []);
}

function convertBlock(node: RootContent, source: Source): ElementNode | null {
  switch (node.type) {
    case "paragraph":
      return $createParagraphNode().append(...convertInlines(node.children, source, []));
    case "heading":
      return $createHeadingNode(`h${node.depth}`).append(...convertInlines(node.children, source, []));
    case "code":
      return $createCodeNode(node.lang).splice(0, 0, rawTextNodes(literalText(node.value, source)));
    case "list":
      return $createListNode(node.ordered ? "number" : "bullet", node.start ?? 1).append(
        ...node.children.map((item) => convertListItem(item, source)),
      );
    case "blockquote": {
      const blocks = convertBlocks(node.children, source);
      if (blocks.length === 0 && node.children.length > 0) return null;
      return $createQuoteNode().append(...flattenParagraphs(blocks));
    }
    default:
      if (node.type === "definition" && source.absorbedDefinitions.has(sourceRange(node).start)) return null;
      return createSourceBlock().splice(0, 0, textWithMentions(blockSourceOf(node, source), source));
  }
}

function convertListItem(item: ListItem, source: Source): ListItemNode {
  const marker = typeof item.checked === "boolean" ? [createTaskMarkerNode(item.checked)] : [];
  return $createListItemNode().append(...marker, ...flattenParagraphs(convertBlocks(item.children, source)));
}

/** Quotes and list items hold no paragraphs: their text stands in them directly, a line break between two. */
export function flattenParagraphs(blocks: LexicalNode[]): LexicalNode[] {
  return blocks.flatMap((block, index): LexicalNode[] => {
    if (!$isParagraphNode(block)) return [block];
    const children: LexicalNode[] = block.getChildren();
    return $isParagraphNode(blocks[index - 1]) ? [$createLineBreakNode(), ...children] : children;
  });
}

function convertInlines(nodes: RootContent[], source: Source, formats: TextFormatType[]): LexicalNode[] {
  return nodes.flatMap((node) => convertInline(node, source, formats));
}

function convertInline(node: RootContent, source: Source, formats: TextFormatType[]): LexicalNode[] {
  switch (node.type) {
    case "strong":
    case "emphasis":
    case "delete":
      return convertInlines(node.children, source, [...formats, WRAPPER_FORMATS[node.type]]);
    case "break":
      return [$createLineBreakNode()];
    case "inlineCode": {
      const text = literalText(node.value, source).replaceAll("\n", " ");
      return withFormats(rawTextNodes(text), [...formats, "code"]);
    }
    case "link":
    case "linkReference": {
      const target = node.type === "link" ? node : source.definitions.get(node.identifier);
      if (!target) return withFormats([inlineSource(node, source)], formats);
      const children = convertInlines(node.children, source, formats);
      return [
        $createLinkNode(literalText(target.url, source), {
          title: target.title && literalText(target.title, source),
        }).append(...children),
      ];
    }
    default:
      if ("children" in node) return convertInlines(node.children, source, formats);
      if ("value" in node) return withFormats(textWithMentions(node.value, source), formats);
      return withFormats([inlineSource(node, source)], formats);
  }
}

function inlineSource(node: RootContent, source: Source): LexicalNode {
  return createSourceText(literalText(sourceOf(node, source), source).replaceAll("\n", " "));
}

function textWithMentions(text: string, source: Source): LexicalNode[] {
  return text.split(source.tokenPattern).flatMap((piece, index): LexicalNode[] => {
    const mention = index % 2 === 1 ? source.mentions[Number(piece)] : undefined;
    if (mention) return [createMentionNode(mention.user_id, mention.label)];
    return rawTextNodes(restoreProtectedText(piece));
  });
}

function withFormats(nodes: LexicalNode[], formats: TextFormatType[]): LexicalNode[] {
  for (const node of nodes.filter($isTextNode)) for (const format of new Set(formats)) node.toggleFormat(format);
  return nodes;
}

/** For places where a mention is only its text. */
function literalText(text: string, source: Source): string {
  return restoreProtectedText(text).replace(source.tokenPattern, (token, index: string) => {
    const mention = source.mentions[Number(index)];
    return mention ? `@${mention.label}` : token;
  });
}

/** Without the markers of the quotes and lists around it, which are written anew. */
function blockSourceOf(node: RootContent, source: Source): string {
  const indent = (node.position?.start.column ?? 1) - 1;
  return sourceOf(node, source).replace(new RegExp(`\\n[ \\t>]{0,${indent}}`, "g"), "\n");
}

function sourceOf(node: RootContent, source: Source): string {
  const { start, end } = sourceRange(node);
  return source.text.slice(start, end);
}
