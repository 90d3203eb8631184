import type { Nodes } from "mdast";
import type { ReactNode } from "react";
import { decodeFileName } from "../contentTexts.ts";

/** An empty anchor before each turn of a meeting's transcript, for links from the notes above. */
const TURN_ANCHOR = /^<a id="(conf-turn-\d{6,})"><\/a>$/;

/** Draws a block that is nothing but such an anchor. To the parser it is a paragraph with two tags. */
export function drawTurnAnchor(node: Nodes): ReactNode {
  const tags = node.type === "paragraph" ? node.children : [node];
  if (tags.length > 2 || !tags.every((tag) => tag.type === "html")) return undefined;
  const [, id] = TURN_ANCHOR.exec(tags.map(({ value }) => value.trim()).join("")) ?? [];
  return id && <span key={id} data-conference-anchor={id} />;
}

/** As tables of contents name a heading: "Что дальше?" is "#что-дальше". */
function headingAddress(heading: Element): string {
  return heading.textContent
    .trim()
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}\s_-]/gu, "")
    .replace(/\s/g, "-");
}

/** Within the same document. Tells whether it was such a link. */
export function followInnerLink(event: MouseEvent): boolean {
  const link = (event.target as Element).closest('a[href^="#"]');
  if (!link) return false;
  event.preventDefault();
  const address = decodeFileName(link.getAttribute("href")?.slice(1) ?? "");
  const page = link.closest(".attachmentViewerDocumentMarkdown");
  const places = [...(page?.querySelectorAll<HTMLElement>("[data-conference-anchor], .markdownHeading") ?? [])];
  places
    .find((place) => (place.dataset.conferenceAnchor ?? headingAddress(place)) === address.toLowerCase())
    ?.scrollIntoView({ block: "start" });
  return true;
}
