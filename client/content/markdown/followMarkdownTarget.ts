import { desktopOpenExternal, isDesktop } from "../../core/desktop/bridge.ts";

export interface MarkdownTargets {
  onOpenMentionUser?(userId: string): void;
  onOpenCitationSource?(messageId: string): void;
  /** Is offered every link first; true when it took it. */
  onOpenMessageLink?(link: string): boolean;
}

/** Handles a click anywhere in rendered Markdown, so that no element needs a handler of its own. */
export function followMarkdownTarget(event: MouseEvent, targets: MarkdownTargets): void {
  const clicked = (event.target as Element).closest<HTMLElement>("a[href], button, [data-citation-source]");
  if (!clicked) return;
  const { mentionUser, citationSource } = clicked.dataset;
  const href = clicked.getAttribute("href");
  if (href) openLink(event, href, targets);
  else if (event.button !== 0) return;
  else if (mentionUser) targets.onOpenMentionUser?.(mentionUser);
  else if (citationSource && !hasSelectionIn(clicked)) targets.onOpenCitationSource?.(citationSource);
}

function openLink(event: MouseEvent, href: string, targets: MarkdownTargets): void {
  if (targets.onOpenMessageLink?.(href)) return event.preventDefault();
  if (!isDesktop() || /^mailto:/i.test(href)) return;
  // An address of the page itself would open a second client window.
  event.preventDefault();
  if (/^https?:\/\//i.test(href)) void desktopOpenExternal(href);
}

/** Dragging over a quote to copy it ends in a click too. */
function hasSelectionIn(element: Element): boolean {
  const selection = getSelection();
  return selection !== null && !selection.isCollapsed && element.contains(selection.anchorNode);
}
