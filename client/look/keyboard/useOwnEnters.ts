import { useLayoutEffect, type RefObject } from "react";

const DOUBLE_PRESS_MS = 400;

/**
 * Of two quick presses, both were meant for the window or menu that the first has closed: the second must not send the
 * text behind it.
 */
export function useOwnEnters(ref: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const element = ref.current;
    const listening = new AbortController();
    let pressedAt = -Infinity;
    // After Escape, an Enter is meant for what is behind.
    const note = ({ key, timeStamp }: KeyboardEvent) => void (pressedAt = key === "Enter" ? timeStamp : -Infinity);
    element?.addEventListener("keydown", note, { capture: true, signal: listening.signal });
    return () => {
      listening.abort();
      if (performance.now() - pressedAt < DOUBLE_PRESS_MS) ignoreNextEnter();
    };
  }, [ref]);
}

/** Until something else is typed. */
function ignoreNextEnter(): void {
  const over = new AbortController();
  const options = { capture: true, signal: over.signal };
  function ignore(event: KeyboardEvent) {
    const isInText = event.target instanceof HTMLElement && event.target.matches("[contenteditable=true], textarea");
    if (event.key !== "Enter" || !isInText) return over.abort();
    event.preventDefault();
    event.stopPropagation();
  }
  addEventListener("keydown", ignore, options);
  addEventListener("beforeinput", () => over.abort(), options);
  setTimeout(() => over.abort(), DOUBLE_PRESS_MS);
}
