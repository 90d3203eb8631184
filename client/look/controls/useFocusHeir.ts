import { type FocusEvent, type RefObject, useLayoutEffect, useRef } from "react";

/** For an element whose buttons can go away with the focus on them: the heir takes it, not the top of the page. */
export function useFocusHeir(heir: RefObject<HTMLElement | null>) {
  const focused = useRef<Element>(null);
  useLayoutEffect(() => {
    if (!focused.current || focused.current.isConnected) return;
    focused.current = null;
    if (document.activeElement === document.body) heir.current?.focus();
  });
  return { onFocus: ({ target }: FocusEvent) => void (focused.current = target) };
}
