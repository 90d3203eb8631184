import { useEffect, useReducer, type RefObject } from "react";
import { copyTextToClipboard } from "../../core/desktop/clipboard.ts";
import { useCrossMessageSelection } from "../../core/messageSelection/useCrossMessageSelection.ts";
import { useApp } from "../../runtime/context.ts";
import { copyHistorySelection } from "./copyHistorySelection.ts";
import { selectionEnds } from "./selectionEnds.ts";

/** Keeps a text selection over rows that come and go as the thread scrolls. */
export function CrossMessageSelection({ owner, body }: { owner: string; body: RefObject<HTMLDivElement | null> }) {
  const app = useApp();
  const [, paintAgain] = useReducer((count: number) => count + 1, 0);
  const ids = useCrossMessageSelection(
    true,
    owner,
    body,
    (selection) => copyHistorySelection(app, body.current, selection),
    copyTextToClipboard,
  );
  const key = ids.join();

  useEffect(() => {
    app.slice(selectionEnds).set({ ids: key ? key.split(",") : [] });
    if (!key || !body.current) return;
    const redrawing = new MutationObserver(paintAgain);
    redrawing.observe(body.current, { childList: true, subtree: true });
    return () => redrawing.disconnect();
  }, [app, body, key]);
  return null;
}
