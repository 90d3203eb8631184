/** A message row on screen. Its edges are distances from the top edge of the thread body. */
export interface VisibleRow {
  readonly messageId: string;
  readonly element: HTMLElement;
  readonly top: number;
  readonly bottom: number;
}

export function findRow(body: HTMLElement, messageId: string): HTMLElement | null {
  return body.querySelector(`[data-message-id="${CSS.escape(messageId)}"]`);
}

/** The rows that reach into the body, from the top, found by bisecting the chapters, their blocks and their rows. */
export function findVisibleRows(body: HTMLElement, chapters: HTMLCollection): VisibleRow[] {
  const frame = body.getBoundingClientRect();
  const rows: VisibleRow[] = [];
  for (const { element: chapter } of crossing(chapters, frame)) {
    for (const { element: block } of crossing(chapter.children, frame)) {
      for (const { element, box } of crossing(block.children, frame)) {
        const { messageId } = element.dataset;
        if (messageId) rows.push({ messageId, element, top: box.top - frame.top, bottom: box.bottom - frame.top });
      }
    }
  }
  return rows;
}

function* crossing(elements: HTMLCollection, frame: DOMRect) {
  // What stands in a part that the browser skips has no true place.
  if (!elements[0]?.checkVisibility({ contentVisibilityAuto: true })) return;
  let low = 0;
  for (let high = elements.length; low < high;) {
    const middle = (low + high) >> 1;
    if ((elements[middle] as HTMLElement).getBoundingClientRect().bottom > frame.top) high = middle;
    else low = middle + 1;
  }
  for (; low < elements.length; low++) {
    const element = elements[low] as HTMLElement;
    const box = element.getBoundingClientRect();
    if (box.top >= frame.bottom) return;
    yield { element, box };
  }
}
