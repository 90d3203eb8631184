import { useLayoutEffect } from "react";
import { floatingHost } from "../overlays/floating.ts";

/**
 * What is typed for something that is still opening goes into its field, once that is there and has the focus. `place` is a
 * selector of what may open: the focus may also come back to where it was. While `awaited` is null, nothing opens.
 */
export function useTypedAhead(place: string, awaited: unknown = true): void {
  useLayoutEffect(() => (awaited === null ? undefined : takeLetters(place)), [place, awaited]);
}

function takeLetters(place: string) {
  const pressed = document.activeElement as HTMLElement;
  const typed = document.createElement("input");
  typed.ariaLabel = "Открывается, уже можно печатать";
  // A phone's keyboard waits for the field itself.
  typed.inputMode = "none";
  // Out of sight, but of full size: in one without room the caret stays before the first letter.
  typed.style.cssText = "position: fixed; top: 0; left: -9999px";
  // Many press the chat's field before they write, while it still takes nothing.
  typed.onblur = ({ relatedTarget }) => (relatedTarget as Element | null)?.ariaDisabled === "true" && typed.focus();
  floatingHost().append(typed);
  typed.focus({ preventScroll: true });
  return () => {
    const hasGoneElsewhere = document.activeElement !== typed;
    typed.remove();
    if (hasGoneElsewhere) return;
    queueMicrotask(() => {
      const focused = document.activeElement;
      if (typed.value && focused?.closest(place)) document.execCommand("insertText", false, typed.value);
      // It has failed. In the composer, an Enter that was not meant for it would send what is there.
      else if (focused === document.body && !pressed.closest(".composerField")) pressed.focus();
    });
  };
}
