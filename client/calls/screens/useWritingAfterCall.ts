import { useLayoutEffect } from "react";
import { isTouchedPhone } from "../../frame/layout/layoutState.ts";
import { useApp } from "../../runtime/context.ts";
import { useIsCallShownFull } from "../state/shownSession.ts";

/** When the call goes, or becomes smaller, one writes on in the field where it came, or else in the composer. */
export function useWritingAfterCall(): void {
  const app = useApp();
  const isFull = useIsCallShownFull();
  // In an ordinary effect, the field may have lost the focus to the call already.
  useLayoutEffect(() => {
    if (isTouchedPhone()) return;
    const field = document.activeElement?.closest<HTMLElement>("input, textarea");
    function writeOn() {
      if (!document.activeElement?.matches("body, .activeRoomSurface")) return;
      if (field?.isConnected) field.focus();
      else app.do.drafts.focusComposer();
    }
    // By the next frame the page is no longer covered, and can take the focus.
    return () => void requestAnimationFrame(writeOn);
  }, [app, isFull]);
}
