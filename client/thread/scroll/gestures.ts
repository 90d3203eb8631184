export interface GestureListener {
  /** It may be meant to bring older messages. */
  onHistoryGesture(): void;
  /** A finger or the scroll bar was let go. */
  onRelease(): void;
}

const HISTORY_KEYS = new Set(["ArrowUp", "PageUp", "Home"]);

export function watchGestures(body: HTMLElement, listener: GestureListener, signal: AbortSignal): void {
  const options = { passive: true, signal };
  body.addEventListener("wheel", (event) => event.deltaY < 0 && listener.onHistoryGesture(), options);
  body.addEventListener("touchstart", () => listener.onHistoryGesture(), options);
  body.addEventListener("touchend", () => listener.onRelease(), options);
  // The system took the finger over for a gesture of its own.
  body.addEventListener("touchcancel", () => listener.onRelease(), options);
  // A press whose target is the body itself is a press on its scroll bar.
  body.addEventListener("pointerdown", (event) => event.target === body && listener.onHistoryGesture(), options);
  body.addEventListener("pointerup", (event) => event.target === body && listener.onRelease(), options);
  // Inside, a row, a slider or a menu takes the key. Where one scrolls the thread all the same, the scrolling tells.
  const isTowardsHistory = ({ key, shiftKey }: KeyboardEvent) => HISTORY_KEYS.has(key) || (key === " " && shiftKey);
  body.addEventListener(
    "keydown",
    (event) => event.target === body && isTowardsHistory(event) && listener.onHistoryGesture(),
    options,
  );
}
