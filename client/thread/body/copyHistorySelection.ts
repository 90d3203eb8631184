import { selectableTextOf } from "../../core/messageSelection/selectableText.ts";
import { type MessageSelection, selectedPieces } from "../../core/messageSelection/selectionPoints.ts";

/** The thread removes no rows as it scrolls, so the page holds all the text between the two ends. */
export async function copyHistorySelection(body: HTMLElement | null, selection: MessageSelection): Promise<string> {
  const pieces = body ? selectedPieces(body, selection) : [];
  return pieces.map(({ element, start, end }) => selectableTextOf(element).slice(start, end)).join("\n");
}
