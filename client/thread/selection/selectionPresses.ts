const pointerDragThresholdPx = 3;

/**
 * While messages are being selected, a click anywhere on a row toggles it and does nothing else, unless it ends a
 * drag over the row's text. So does the space bar on a row that has the focus.
 */
export function watchSelectionPresses(panel: Element, toggle: (messageId: string) => void, signal: AbortSignal): void {
  let pressInText: MouseEvent | null = null;

  function isTextSelectionClick(click: MouseEvent, row: Element): boolean {
    const press = pressInText;
    pressInText = null;
    if (!press) return false;
    const selection = getSelection();
    const moved = Math.hypot(click.clientX - press.clientX, click.clientY - press.clientY);
    return (
      moved > pointerDragThresholdPx || Boolean(selection?.toString().trim() && row.contains(selection.anchorNode))
    );
  }

  function onPress(event: Event) {
    const inText = (event.target as Element).closest("[data-selection-text]");
    pressInText = event instanceof MouseEvent && event.button === 0 && inText ? event : null;
  }

  function onClick(event: Event) {
    const row = (event.target as Element).closest<HTMLElement>("[data-message-id]");
    if (!row || !(event instanceof MouseEvent)) return;
    event.preventDefault();
    event.stopPropagation();
    if (!isTextSelectionClick(event, row)) toggle(row.dataset.messageId ?? "");
  }

  function onKey(event: Event) {
    const { messageId } = (event.target as HTMLElement).dataset;
    if (!messageId || !(event instanceof KeyboardEvent) || event.key !== " ") return;
    event.preventDefault();
    if (!event.repeat) toggle(messageId);
  }

  panel.addEventListener("keydown", onKey, { signal });
  panel.addEventListener("mousedown", onPress, { capture: true, signal });
  panel.addEventListener("click", onClick, { capture: true, signal });
}
