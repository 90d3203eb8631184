import { IGNORED, selectableTextOf, selectionTextOffset } from "./selectableText.ts";

/** A place in a message's text, which outlives the message's elements. */
export interface SelectionPoint {
  id: string;
  created_at: string;
  offset: number;
}

/** The ends in the order in which the user made them. */
export interface MessageSelection {
  anchor: SelectionPoint;
  focus: SelectionPoint;
}

/** The characters of one text element that lie inside a selection; `end` is exclusive. */
export interface SelectedPiece {
  element: Element;
  start: number;
  end: number;
}

export const SELECTABLE = "[data-selection-text]";

export function compareSelectionPoints(a: SelectionPoint, b: SelectionPoint): number {
  if (a.created_at !== b.created_at) return a.created_at < b.created_at ? -1 : 1;
  if (a.id !== b.id) return a.id < b.id ? -1 : 1;
  return a.offset - b.offset;
}

export function orderSelectionEnds({ anchor, focus }: MessageSelection): [SelectionPoint, SelectionPoint] {
  return compareSelectionPoints(anchor, focus) <= 0 ? [anchor, focus] : [focus, anchor];
}

export function selectionPoint(node: Node | null, offset: number): SelectionPoint | null {
  const element = node instanceof Element ? node : node?.parentElement;
  if (!node || !element || element.closest(IGNORED)) return null;
  const text = element.closest(SELECTABLE);
  const { messageId, messageTime } = text?.closest<HTMLElement>("[data-message-id]")?.dataset ?? {};
  if (!text || !messageId || !messageTime) return null;
  return { id: messageId, created_at: messageTime, offset: selectionTextOffset(text, node, offset) };
}

/** What the list has drawn of the selection, in reading order. */
export function selectedPieces(list: Element, selection: MessageSelection): SelectedPiece[] {
  const [first, last] = orderSelectionEnds(selection);
  return [...list.querySelectorAll(SELECTABLE)].flatMap((element) => {
    const start = selectionPoint(element, 0);
    if (!start) return [];
    const end = { ...start, offset: selectableTextOf(element).length };
    if (compareSelectionPoints(end, first) <= 0 || compareSelectionPoints(start, last) >= 0) return [];
    return {
      element,
      start: start.id === first.id ? first.offset : 0,
      end: end.id === last.id ? last.offset : end.offset,
    };
  });
}
