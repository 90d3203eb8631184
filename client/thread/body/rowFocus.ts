import { findRow, type VisibleRow } from "../scroll/visibleRows.ts";

const ROW = "[data-message-id]";
const DIVIDER = ".dayDivider, .unreadDivider";
/** Where somebody types, chooses, or steps from one result or pinned message to the next. */
const KEY_HOLDERS = "input, textarea, [contenteditable], search, .pinnedBar, [popover]";

export function rowAround(target: EventTarget): HTMLElement | null {
  return (target as Element).closest(ROW);
}

/** Of all the messages one is in the way of the Tab key: the one that had the focus while it shows, else the last on screen. */
export function placeTabStop(body: HTMLElement, visibleRows: readonly VisibleRow[]): HTMLElement | undefined {
  const row = visibleRows.find(({ element }) => element.tabIndex === 0) ?? visibleRows.at(-1);
  if (row) makeTabStop(body, row.element);
  return row?.element;
}

/** Whoever steps into the thread begins with the first unread message. */
export function startAtRow(body: HTMLElement | null, messageId: string): void {
  const row = body && findRow(body, messageId);
  if (row) makeTabStop(body, row);
}

/** After a jump the keys go on from the message that it led to, unless they are needed where they are. */
export function focusFoundRow(body: HTMLElement, row: HTMLElement): void {
  makeTabStop(body, row);
  if (!document.activeElement?.closest(KEY_HOLDERS)) row.focus({ preventScroll: true });
}

export function focusRow(body: HTMLElement, row: HTMLElement | undefined): void {
  if (!row) return;
  makeTabStop(body, row);
  row.focus({ preventScroll: true });
  row.scrollIntoView({ block: "nearest" });
}

export function neighbourRow(body: HTMLElement, row: HTMLElement, step: number): HTMLElement | undefined {
  const rows = [...body.querySelectorAll<HTMLElement>(ROW)];
  return rows[rows.indexOf(row) + step];
}

export function outermostRow(body: HTMLElement, end: "Home" | "End"): HTMLElement | undefined {
  return [...body.querySelectorAll<HTMLElement>(ROW)].at(end === "Home" ? 0 : -1);
}

/** The last control of the post that a discussion is about. Out of sight it would carry the reader off to the top. */
export function postAbove(body: HTMLElement): HTMLElement | null {
  const control = body.querySelector<HTMLElement>(".discussionPost > .postComments");
  const isInSight = control && control.getBoundingClientRect().bottom > body.getBoundingClientRect().top;
  return isInSight ? control : null;
}

function makeTabStop(body: HTMLElement, row: HTMLElement): void {
  for (const other of body.querySelectorAll<HTMLElement>(`${ROW}[tabindex="0"]`)) other.tabIndex = -1;
  row.tabIndex = 0;
  // Its day, if it is the first of one, and where the unread messages begin.
  const dividers: Element[] = [];
  for (let above = row.previousElementSibling; above?.matches(DIVIDER); above = above.previousElementSibling)
    dividers.unshift(above);
  // A bubble that is named by its author would pass that name off as the whole message.
  const parts = row.querySelectorAll(".bubble, .bubble[aria-label] > *, .bubbleFailed");
  row.ariaLabelledByElements = [...dividers, ...parts];
}
