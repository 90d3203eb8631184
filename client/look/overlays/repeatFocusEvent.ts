/** React hears no event while it removes a view, so a list that follows the focus would miss that it has come back. */
export function repeatFocusEvent(): void {
  queueMicrotask(() => {
    const { activeElement, body } = document;
    if (activeElement !== body) activeElement?.dispatchEvent(new FocusEvent("focusin", { bubbles: true }));
  });
}
