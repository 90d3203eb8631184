import { shallow } from "zustand/shallow";
import { createStore } from "zustand/vanilla";
import { findRow, findVisibleRows, type VisibleRow } from "./visibleRows.ts";

export type ScrollToMessageOptions = { placement: "center" } | { placement: "top"; topPadding: number };

/** A row and its distance from the start of the content, which no scrolling changes. */
interface ViewportAnchor {
  readonly messageId: string;
  readonly element: HTMLElement;
  readonly position: number;
}

export const nearBottomThresholdPx = 72;
const atBottomSlackPx = 16;
const scrollShiftTolerancePx = 0.5;
/** A jump stops this much before the very end: whoever scrolls on from there moves the thread, and is heard. */
const roomToGoOnPx = 2;

/** "following" stays at the newest message; "detached" keeps the rows on screen where they are. */
type ThreadScrollMode = "initializing" | "following" | "detached";

interface ThreadScrollState {
  readonly mode: ThreadScrollMode;
  /** The first positioning is done. Until then the user's scrolling never changes the mode. */
  readonly settled: boolean;
  readonly nearBottom: boolean;
}

type ThreadScrollAction =
  | { type: "follow" }
  | { type: "jump"; nearBottom: boolean; atBottom: boolean }
  | { type: "history-intent" | "user-position" | "sync-position"; nearBottom: boolean };

const initialThreadScrollState: ThreadScrollState = { mode: "initializing", settled: false, nearBottom: true };

/**
 * The only one that moves the thread. It remembers where it left the body, so every other movement is the user's
 * (or find in page's), and it offsets whatever shifts the content: pages, merges, text size, fonts, resizes.
 */
export class ThreadScrollController {
  readonly store = createStore(() => initialThreadScrollState);
  /** The rendered history ends before the chat does: reaching its end is no reason to follow. */
  endIsOpen = false;
  /** A jump has led here: nothing counts as read until the reader is back where they had left off, or goes to the end. */
  jumped = false;
  readonly #body: () => HTMLElement | null;
  readonly #chapters: () => HTMLCollection | undefined;
  #lastScrollTop = 0;
  #lastScrollHeight = 0;
  #lastClientHeight = 0;
  #lastClientWidth = 0;
  /** The first one that is still there holds the place. */
  #anchors: ViewportAnchor[] = [];
  #measuredRows: VisibleRow[] | null = null;

  constructor(body: () => HTMLElement | null, chapters: () => HTMLCollection | undefined) {
    this.#body = body;
    this.#chapters = chapters;
  }

  get state() {
    return this.store.getState();
  }

  /** Null while another pane covers the thread: nothing can be measured then, and nothing is seen. */
  get shownBody(): HTMLElement | null {
    const body = this.#body();
    return body && body.clientHeight > 0 ? body : null;
  }

  /** Measured once for all who ask, until something moves. */
  visibleRows(): readonly VisibleRow[] {
    const body = this.shownBody;
    const chapters = this.#chapters();
    return body && chapters ? (this.#measuredRows ??= findVisibleRows(body, chapters)) : [];
  }

  isScrolledToBottom(): boolean {
    const body = this.shownBody;
    return body !== null && !this.endIsOpen && distanceToEnd(body) <= atBottomSlackPx;
  }

  /** Whoever was led there past unread messages still has them before them. */
  isReaderAtEnd(): boolean {
    return this.state.mode === "following" && !this.jumped;
  }

  /** A gesture towards history detaches before the body has moved, so that an arriving message cannot undo it. */
  noteHistoryIntent(): void {
    this.syncPosition();
    this.#dispatch({ type: "history-intent", nearBottom: this.state.nearBottom });
    this.#captureViewportAnchor();
  }

  /** For whoever is there without having scrolled: a touch was only a tap, or a search no longer holds the place. */
  followAtEnd(): void {
    if (this.isScrolledToBottom()) this.#dispatch({ type: "user-position", nearBottom: true });
  }

  /** Takes in a movement made by someone else and offsets a shift of the content. Returns that movement. */
  syncPosition(): number {
    const body = this.shownBody;
    this.#measuredRows = null;
    if (!body || !this.state.settled) return 0;

    const movement = this.#foreignMovement(body);
    const wasFollowing = this.state.mode === "following";
    if (!wasFollowing) this.#scrollTo(body, this.#lastScrollTop + movement + this.#contentShift(body));

    const nearBottom = this.#isNearBottom(body);
    if (movement < 0) this.#dispatch({ type: wasFollowing ? "user-position" : "history-intent", nearBottom });
    else if (!wasFollowing) this.#dispatch({ type: movement > 0 ? "user-position" : "sync-position", nearBottom });
    if (movement > 0 && nearBottom) this.jumped = false;

    const resized = body.scrollHeight !== this.#lastScrollHeight || body.clientHeight !== this.#lastClientHeight;
    if (resized && this.state.mode === "following") this.#scrollTo(body, this.#endOf(body));
    this.#remember(body);
    this.#captureViewportAnchor();
    return movement;
  }

  scrollToBottom(): boolean {
    const body = this.shownBody;
    if (!body) return false;
    this.#anchors = [];
    this.jumped = false;
    this.#scrollTo(body, this.#endOf(body));
    this.#dispatch({ type: "follow" });
    return true;
  }

  /** The row, or null when it is not rendered. */
  scrollToMessage(messageId: string, options: ScrollToMessageOptions): HTMLElement | null {
    const body = this.shownBody;
    const row = body && findRow(body, messageId);
    if (!body || !row) return null;
    layOutAround(row, body);
    const position = positionOf(row, body);
    const above =
      options.placement === "center" ? Math.max((body.clientHeight - row.offsetHeight) / 2, 0) : options.topPadding;
    this.jumped = true;
    this.#scrollTo(body, Math.min(position - above, this.#endOf(body)));
    this.#anchors = [{ messageId, element: row, position }];
    this.#dispatch({ type: "jump", nearBottom: this.#isNearBottom(body), atBottom: this.isScrolledToBottom() });
    return row;
  }

  #dispatch(action: ThreadScrollAction): void {
    const next = threadScrollReducer(this.state, action);
    if (!shallow(next, this.state)) this.store.setState(next, true);
  }

  #scrollTo(body: HTMLElement, top: number): void {
    // Writing scrollTop, even the same value, would cut a smooth scroll or a fling short.
    const reachable = Math.max(Math.min(top, body.scrollHeight - body.clientHeight), 0);
    if (Math.abs(reachable - body.scrollTop) > scrollShiftTolerancePx) body.scrollTop = top;
    this.#remember(body);
    this.#measuredRows = null;
  }

  #remember(body: HTMLElement): void {
    this.#lastScrollTop = body.scrollTop;
    this.#lastScrollHeight = body.scrollHeight;
    this.#lastClientHeight = body.clientHeight;
    this.#lastClientWidth = body.clientWidth;
  }

  #endOf(body: HTMLElement): number {
    return body.scrollHeight - body.clientHeight - (this.jumped ? roomToGoOnPx : 0);
  }

  #isNearBottom(body: HTMLElement): boolean {
    return !this.endIsOpen && distanceToEnd(body) <= nearBottomThresholdPx;
  }

  #foreignMovement(body: HTMLElement): number {
    const movement = body.scrollTop - this.#lastScrollTop;
    // Content that shrinks, or a body that grows, pulls the position back, which is nobody's gesture.
    // A body that ends up smaller may have been larger in between, while the footer changed its parts.
    const growth = body.clientHeight - this.#lastClientHeight;
    const mayHaveGrown = growth > 0 || (growth < 0 && this.state.mode === "following");
    // In a narrower one the photos shrink at once, and the texts grow a frame later.
    const isReflowed = body.clientWidth !== this.#lastClientWidth;
    const pulledBack = movement < 0 && (distanceToEnd(body) < 1 || mayHaveGrown || isReflowed);
    return pulledBack ? 0 : movement;
  }

  #contentShift(body: HTMLElement): number {
    for (const { messageId, element, position } of this.#anchors) {
      const row = element.isConnected ? element : findRow(body, messageId);
      if (row) return positionOf(row, body) - position;
    }
    return 0;
  }

  #captureViewportAnchor(): void {
    const rows = this.state.mode === "following" ? [] : this.visibleRows();
    // The first row is the last choice: it may lose its sender's name when an older page arrives above it.
    this.#anchors = [...rows.slice(1), ...rows.slice(0, 1)].map(({ messageId, element, top }) => ({
      messageId,
      element,
      position: top + this.#lastScrollTop,
    }));
  }
}

export function distanceToEnd(body: HTMLElement): number {
  return body.scrollHeight - body.scrollTop - body.clientHeight;
}

function positionOf(row: HTMLElement, body: HTMLElement): number {
  return row.getBoundingClientRect().top - body.getBoundingClientRect().top + body.scrollTop;
}

/** Gives a row in a skipped block its true place, until the browser has noticed that the block is on screen. */
function layOutAround(row: HTMLElement, body: HTMLElement): void {
  const blocks = [...body.getElementsByClassName("messageBlock")];
  const place = blocks.findIndex((block) => block === row.parentElement);
  const around = blocks.slice(Math.max(place - 1, 0), place + 2).flatMap((block) => [block, block.parentElement]);
  const mark = (on: boolean) => around.forEach((each) => each?.toggleAttribute("data-laid-out", on));
  mark(true);
  requestAnimationFrame(() => requestAnimationFrame(() => mark(false)));
}

function threadScrollReducer(state: ThreadScrollState, action: ThreadScrollAction): ThreadScrollState {
  if (action.type === "follow") return { mode: "following", settled: true, nearBottom: true };
  const { nearBottom } = action;
  if (action.type === "jump") return { mode: action.atBottom ? "following" : "detached", settled: true, nearBottom };
  if (action.type === "sync-position" || !state.settled) return { ...state, nearBottom };
  return { mode: action.type === "user-position" && nearBottom ? "following" : "detached", settled: true, nearBottom };
}
