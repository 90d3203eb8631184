import { createRef } from "react";
import { ReadReporter } from "../reading/ReadReporter.ts";
import { watchGestures } from "../scroll/gestures.ts";
import { ReadingPosition } from "../scroll/ReadingPosition.ts";
import { ThreadScrollController } from "../scroll/ThreadScrollController.ts";
import type { DatePillHandle } from "./DatePill.tsx";
import { focusRow, placeTabStop } from "./rowFocus.ts";

/** All that measures and moves one view of a chat, and the listeners that drive it. None of it renders. */
export class ThreadView {
  readonly body = createRef<HTMLDivElement>();
  /** Right behind the body: it catches the keys that come from the field. */
  readonly gate = createRef<HTMLDivElement>();
  readonly chapters = createRef<HTMLDivElement>();
  readonly datePill = createRef<DatePillHandle>();
  readonly scroll = new ThreadScrollController(
    () => this.body.current,
    () => this.chapters.current?.children,
  );
  readonly position = new ReadingPosition(this.scroll);
  readonly reports = new ReadReporter(this.scroll);
  readonly resizes = new ResizeObserver(() => this.#afterLayout());

  /** Returns its clean-up. */
  listen(): () => void {
    const body = this.body.current;
    if (!body) throw new Error("The thread body is not mounted");
    const listening = new AbortController();
    const { signal } = listening;
    const onHistoryGesture = () => this.position.onHistoryGesture();
    watchGestures(body, { onHistoryGesture, onRelease: () => this.scroll.followAtEnd() }, signal);
    body.addEventListener("scroll", () => this.#onScroll(), { passive: true, signal });
    // After a long jump the rows come a frame late, and not always with another size.
    body.addEventListener("contentvisibilityautostatechange", () => this.#afterLayout(), { capture: true, signal });
    const onKey = ({ key, shiftKey }: KeyboardEvent) => {
      if (key !== "Tab") return;
      placeTabStop(body, this.scroll.visibleRows());
      if (this.gate.current) this.gate.current.tabIndex = shiftKey && !body.contains(document.activeElement) ? 0 : -1;
    };
    document.addEventListener("keydown", onKey, { capture: true, signal });
    addEventListener("online", () => this.reports.checkSoon(), { signal });
    this.resizes.observe(body);

    return () => {
      listening.abort();
      this.resizes.unobserve(body);
      this.position.stop();
      this.reports.stop();
    };
  }

  /** The browser would go to the last button of the chat, which may be far from the reader's place. */
  enterFromBelow(): void {
    const body = this.body.current;
    if (!body) return;
    const row = placeTabStop(body, this.scroll.visibleRows());
    if (row) focusRow(body, row);
    else body.focus({ preventScroll: true });
  }

  /** Going to the end is the user's own act: once there, everything before it counts as read. */
  jumpToBottom(): void {
    this.position.jumpToBottom();
    this.reports.checkSoon();
  }

  /** As after a jump to where the thread stands: nothing is read, and nothing moves once the window is in front. */
  stay(): void {
    const place = this.position.getViewport();
    if (place) this.scroll.scrollToMessage(place.messageId, { placement: "top", topPadding: place.offset });
  }

  /** Where the message is on screen already, nothing else would ask again whether it has been read. */
  jumpToMessageReference(messageId: string): void {
    this.position.jumpToMessageReference(messageId);
    this.reports.checkSoon();
  }

  #onScroll(): void {
    this.position.onScroll();
    this.reports.check();
    this.datePill.current?.onScroll();
  }

  #afterLayout(): void {
    this.position.afterLayout();
    this.reports.checkSoon();
  }
}
