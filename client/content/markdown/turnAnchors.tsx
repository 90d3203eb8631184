import type { Nodes } from "mdast";
import type { ReactNode } from "react";

/** An empty anchor before each turn of a meeting's transcript, for links from the notes above. */
const TURN_ANCHOR = /^<a id="(conf-turn-\d{6,})"><\/a>$/;
const TURN_LINK = /^#(conf-turn-\d{6,})$/;

/** Draws a block that is nothing but such an anchor. To the parser it is a paragraph with two tags. */
export function drawTurnAnchor(node: Nodes): ReactNode {
  const tags = node.type === "paragraph" ? node.children : [node];
  if (tags.length > 2 || !tags.every((tag) => tag.type === "html")) return undefined;
  const [, id] = TURN_ANCHOR.exec(tags.map(({ value }) => value.trim()).join("")) ?? [];
  return id && <span key={id} data-conference-anchor={id} />;
}

/** Within the same document. Tells whether it was such a link. */
export function followTurnLink(event: MouseEvent): boolean {
  const link = (event.target as Element).closest("a[href]");
  const [, id] = TURN_LINK.exec(link?.getAttribute("href") ?? "") ?? [];
  if (!link || !id) return false;
  event.preventDefault();
  const page = link.closest(".attachmentViewerDocumentMarkdown");
  page?.querySelector(`[data-conference-anchor="${id}"]`)?.scrollIntoView({ block: "start" });
  return true;
}
