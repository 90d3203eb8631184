import type { RefObject } from "react";
import { copyTextToClipboard } from "../../core/desktop/clipboard.ts";
import { useCrossMessageSelection } from "../../core/messageSelection/useCrossMessageSelection.ts";
import { copyHistorySelection } from "./copyHistorySelection.ts";

/** Keeps a text selection whose ends have left the document. Only a bounded history takes rows out of it. */
export function CrossMessageSelection({ owner, body }: { owner: string; body: RefObject<HTMLDivElement | null> }) {
  useCrossMessageSelection(
    true,
    owner,
    body,
    (selection) => copyHistorySelection(body.current, selection),
    copyTextToClipboard,
  );
  return null;
}
