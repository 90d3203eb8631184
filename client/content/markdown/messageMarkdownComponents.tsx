import type {
  Code,
  Definition,
  Heading,
  Image,
  ImageReference,
  Link,
  LinkReference,
  List,
  ListItem,
  Nodes,
  Paragraph,
  Parents,
  PhrasingContent,
  Root,
  Table,
} from "mdast";
import { createElement, Fragment, type ElementType, type ReactNode } from "react";
import { avatarTone } from "../../core/avatars/avatarLookRules.ts";
import { findMessageLinks, parseMessageLink } from "../../core/links/messageLinksRules.ts";
import { lineFailure } from "../../frame/layout/FailureBoundary.tsx";
import { lazyView } from "../../frame/layout/lazyView.tsx";
import type { Mention } from "../../records/message.ts";
import { decodeReplyLinkId, REPLY_LINK_SCHEME } from "../../core/messageText/citations.ts";
import { markdownAstToText } from "../../core/messageText/plainTextRules.ts";
import { descendants } from "../../core/messageText/readMarkdown.ts";
import { breakableText } from "./breakableText.tsx";
import { cellsToTables } from "./cellsToTables.ts";
import { hiddenSite } from "./hiddenSite.ts";
import { MarkdownCodeBlock } from "./MarkdownCodeBlock.tsx";
import { MENTION_SCHEME, removeMentionLinks } from "./mentionLinks.ts";

export type MarkdownVariant = "message" | "document";

export interface MarkdownRenderContext {
  readonly variant: MarkdownVariant;
  /** False while a fence is still being written. */
  readonly hasCompleteFences: boolean;
  /** The source message of the quote that begins at a line. */
  readonly citationSources: ReadonlyMap<number, string>;
  readonly mentions: readonly Mention[];
  /** For blocks that one kind of document draws in its own way. */
  drawBlock?(node: Nodes): ReactNode;
}

interface Place extends MarkdownRenderContext {
  readonly definitions: readonly Definition[];
  readonly inLink?: boolean;
}

const CITATION_HINT = "Перейти к источнику цитаты";
/** Of a whole text, however many blocks of code it is cut into. */
const COLOURED_LENGTH = 20_000;
const HOLDS_BLOCKS = new Set<Nodes["type"]>(["root", "blockquote", "listItem", "footnoteDefinition"]);
const PLAIN_TAGS: Partial<Record<Nodes["type"], ElementType>> = {
  paragraph: "p",
  emphasis: "em",
  strong: "strong",
  delete: "del",
};

/** The place of a diagram, whose code is fetched when a text first holds one. */
const DiagramSlot = lazyView(
  async () => (await import("../diagrams/MermaidBlock.tsx")).MermaidBlock,
  <div className="diagramBlock" />,
  lineFailure,
);

const SAFE_SCHEMES = new Set(["http:", "https:", "mailto:"]);

/** The elements hold no handlers, only `data-` marks for `followMarkdownTarget`, so they can be kept and shared. */
export function messageMarkdownComponents(root: Root, context: MarkdownRenderContext): ReactNode {
  const place = { ...context, definitions: descendants(root).filter((node) => node.type === "definition") };
  const blocks = childrenOf(root).map((block, index, { length }) => {
    const node = block.type === "paragraph" ? indented(block) : block;
    const isOpen = index === length - 1 && node.type === "paragraph";
    const drawn = () => (isOpen ? inlineText(element(Fragment, null, node, place)) : draw(node, place));
    return context.drawBlock?.(node) ?? drawn();
  });
  return createElement(Fragment, null, ...blocks);
}

/** Gives the lines the blanks back that the parser takes from their beginnings. */
function indented(paragraph: Paragraph): Paragraph {
  const children = paragraph.children.flatMap((child, index): PhrasingContent[] => {
    const column = paragraph.children[index - 1]?.type === "break" ? child.position?.start.column : 1;
    return column && column > 1 ? [{ type: "text", value: " ".repeat(column - 1) }, child] : [child];
  });
  return { ...paragraph, children };
}

/** A last paragraph: it stays open, so that the message's time can share its line. */
export function inlineText(content: ReactNode): ReactNode {
  return <span className="messageMarkdownInline">{content}</span>;
}

function draw(node: Nodes, place: Place): ReactNode {
  switch (node.type) {
    case "text":
      return place.inLink ? breakableText(node.value) : linkifyMessageLinks(node.value);
    case "html":
      return breakableText(removeMentionLinks(node.value));
    case "break":
      return <br />;
    case "thematicBreak":
      return <hr />;
    case "inlineCode":
      return <code>{breakableText(removeMentionLinks(node.value))}</code>;
    case "code":
      return code(node, place);
    case "heading":
      return heading(node, place);
    case "blockquote":
      return quote(node, place);
    case "list":
      return list(node, place);
    case "table":
      return table(node, place);
    case "link":
    case "linkReference":
      return link(node, element(Fragment, null, node, { ...place, inLink: true }), place);
    // A picture from an outside address would tell its server who has read the message, and when.
    case "image":
    case "imageReference":
      if (place.inLink) return breakableText(node.alt ?? "");
      return link(node, breakableText(node.alt || targetOf(node, place)), place);
    case "footnoteReference":
      return <sup>{node.label}</sup>;
    case "footnoteDefinition":
      return element("div", { className: "markdownFootnote", "data-label": node.label }, node, place);
    default:
      return "children" in node ? element(PLAIN_TAGS[node.type] ?? Fragment, null, node, place) : null;
  }
}

function element(type: ElementType, props: object | null, node: Parents, place: Place): ReactNode {
  return createElement(type, props, ...childrenOf(node).map((child) => draw(child, place)));
}

/** HTML is shown as it was written, and on lines of its own it is a paragraph. */
function childrenOf(node: Parents): Nodes[] {
  if (!HOLDS_BLOCKS.has(node.type)) return node.children;
  return node.children.flatMap((child): Nodes[] => {
    if (child.type === "html") return [{ type: "paragraph", children: [child] }];
    return child.type === "paragraph" ? cellsToTables(child) : [child];
  });
}

function code(node: Code, { hasCompleteFences, variant }: Place): ReactNode {
  const text = removeMentionLinks(node.value);
  const language = node.lang?.toLowerCase() ?? "";
  if (language === "mermaid" && hasCompleteFences) return <DiagramSlot source={text} variant={variant} />;
  const uncoloured = (node.position?.end.offset ?? 0) > COLOURED_LENGTH;
  return <MarkdownCodeBlock text={text} language={language} uncoloured={uncoloured} />;
}

/** The headings of messages stay out of the page's outline. */
function heading(node: Heading, place: Place): ReactNode {
  const className = `markdownHeading markdownHeading-${node.depth}`;
  return element(place.variant === "document" ? `h${node.depth}` : "p", { className }, node, place);
}

function quote(node: Parents, place: Place): ReactNode {
  const source = place.citationSources.get(node.position?.start.line ?? 0);
  const citation = { className: "messageMarkdownCitation", title: CITATION_HINT, "data-citation-source": source };
  // A quote with a reply link has its own button for the keyboard, and a button must not lie inside another.
  const asButton = hasLink(node) ? {} : { role: "button", tabIndex: 0 };
  return element("blockquote", source ? { ...citation, ...asButton } : null, node, {
    ...place,
    citationSources: new Map(),
  });
}

function hasLink(node: Nodes): boolean {
  return node.type === "link" || ("children" in node && node.children.some(hasLink));
}

function list(node: List, place: Place): ReactNode {
  const item = (child: ListItem) =>
    element("li", typeof child.checked === "boolean" ? { "data-checked": child.checked } : null, child, place);
  return createElement(node.ordered ? "ol" : "ul", { start: node.start ?? undefined }, ...node.children.map(item));
}

function table(node: Table, place: Place): ReactNode {
  const [head, ...body] = node.children.map((row, index) =>
    createElement(
      "tr",
      null,
      ...row.children.map((cell, column) =>
        element(index ? "td" : "th", { "data-align": node.align?.[column] }, cell, place),
      ),
    ),
  );
  return (
    <div className="messageMarkdownTableScroll" tabIndex={0}>
      <table>
        <thead>{head}</thead>
        {createElement("tbody", null, ...body)}
      </table>
    </div>
  );
}

function targetOf(node: { url: string } | { identifier: string }, place: Place): string {
  return "url" in node ? node.url : (place.definitions.find((each) => each.identifier === node.identifier)?.url ?? "");
}

function link(node: Link | LinkReference | Image | ImageReference, content: ReactNode, place: Place): ReactNode {
  const target = targetOf(node, place);
  if (target.startsWith(REPLY_LINK_SCHEME)) {
    const source = decodeReplyLinkId(target.slice(REPLY_LINK_SCHEME.length));
    return (
      <button
        type="button"
        className="messageCitationSourceLink"
        title={CITATION_HINT}
        aria-label={CITATION_HINT}
        data-citation-source={source}
      >
        {content}
      </button>
    );
  }
  if (target.startsWith(MENTION_SCHEME)) {
    const userId = target.slice(MENTION_SCHEME.length);
    const label = place.mentions.find((mention) => mention.user_id === userId)?.label;
    return (
      <button
        type="button"
        className="messageMention"
        data-mention-user={userId}
        data-tone={label && avatarTone(label, "dm")}
      >
        {content}
      </button>
    );
  }
  if (parseMessageLink(target)) return <a href={target}>{content}</a>;
  const href = safeHref(target);
  if (!href) return content;
  return (
    <a href={href} target="_blank" rel="noreferrer">
      {content}
      {hiddenSite(markdownAstToText(node), href)}
    </a>
  );
}

function linkifyMessageLinks(text: string): ReactNode {
  const found = findMessageLinks(text);
  if (found.length === 0) return breakableText(text);
  const pieces = found.flatMap(({ href, start }, index) => [
    breakableText(text.slice(found[index - 1]?.end ?? 0, start)),
    <a key={start} href={href}>
      {href}
    </a>,
  ]);
  return [...pieces, breakableText(text.slice(found.at(-1)?.end))];
}

/** The target when it may stand in a link, else the empty text. */
function safeHref(target: string): string {
  const href = target.trim();
  if (/^(?:[/#]|data:)/.test(href)) return href;
  return SAFE_SCHEMES.has(URL.parse(href)?.protocol ?? "") ? href : "";
}
