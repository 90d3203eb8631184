import { useEffect, useRef, type KeyboardEvent } from "react";

/** For a page that takes the place of the thread. Escape leaves it, unless it was pressed in a field. */
export function usePageFocus(onEscape?: () => void) {
  const page = useRef<HTMLElement>(null);
  // What had the focus has left with the thread.
  useEffect(() => {
    const first = page.current?.querySelector<HTMLElement>("[data-autofocus]") ?? page.current;
    first?.focus({ preventScroll: true });
  }, []);

  function onKeyDown({ key, defaultPrevented, target, currentTarget }: KeyboardEvent) {
    if (key !== "Escape" || defaultPrevented || !(target instanceof Element)) return;
    // React also brings the keys of menus and dialogs, which stand elsewhere in the document.
    if (currentTarget.contains(target) && !target.closest("form, dialog, input, textarea, select")) onEscape?.();
  }

  return { ref: page, tabIndex: -1, onKeyDown };
}
