import {
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
  type HTMLAttributes,
  type KeyboardEvent,
  type SyntheticEvent,
} from "react";
import { createPortal } from "react-dom";
import { classNames } from "../classNames.ts";
import { floatingHost, useFloating, type Anchor } from "./floating.ts";
import type { Placement } from "./placement.ts";
import { rememberCaret } from "./rememberCaret.ts";
import { repeatFocusEvent } from "./repeatFocusEvent.ts";

export interface PopoverProps extends Placement, HTMLAttributes<HTMLDivElement> {
  anchor: Anchor;
  label: string;
  /** Escape, a press outside, or `hidePopover`. A press on the anchor is left to the anchor. */
  onClose: () => void;
  /** Selector of what takes the focus, else the box does; `false` leaves the focus where it is. */
  initialFocus?: string | false;
}

const ANCHOR_GAP = 6;
const FIELDS = "input, textarea, [contenteditable]";

/** Open while it is mounted. When it goes, the focus returns to where it was. */
export function Popover({
  anchor,
  // At the pointer: its top where it was pressed, and never its last, dangerous rows right above the pointer.
  side = anchor instanceof Element ? "below" : "right",
  align,
  gap = anchor instanceof Element ? ANCHOR_GAP : 0,
  label,
  onClose,
  initialFocus = "[data-autofocus]",
  className,
  onKeyDown,
  ...box
}: PopoverProps) {
  const ref = useRef<HTMLDivElement>(null);
  const [host] = useState(floatingHost);
  // React also reports presses and focus in nested popovers here, although they stand elsewhere in the document.
  const pressInside = useRef<Event>(null);
  const focusInside = useRef<Element>(null);
  useFloating(ref, anchor, { side, align, gap });

  useLayoutEffect(() => {
    const element = ref.current;
    const opener = document.activeElement;
    const restoreCaret = rememberCaret();
    if (element && initialFocus) {
      const target = element.querySelector<HTMLElement>(initialFocus) ?? element;
      // After a key the browser would frame the first row also for the mouse. Whoever walks by keys had a frame already.
      const walksByKeys = opener?.matches(`:focus-visible:not(${FIELDS})`);
      target.focus({ preventScroll: true, focusVisible: walksByKeys || target.matches(FIELDS) });
    }
    const isInside = (focused: Element | null) => focused === focusInside.current || element?.contains(focused);
    return () => {
      const focused = document.activeElement;
      const holdsFocus = focused === document.body || isInside(focused);
      if (!holdsFocus || !(opener instanceof HTMLElement)) return;
      opener.focus({ preventScroll: true });
      restoreCaret();
      repeatFocusEvent();
    };
  }, [initialFocus]);

  const dismiss = useEffectEvent((event: PointerEvent) => {
    const isOnAnchor = anchor instanceof Element && event.target instanceof Node && anchor.contains(event.target);
    if (pressInside.current !== event && !isOnAnchor) onClose();
  });

  const closeOnEscape = useEffectEvent((event: globalThis.KeyboardEvent) => {
    if (
      event.key !== "Escape" ||
      event.isComposing ||
      document.activeElement?.closest(".popover, dialog:modal") !== host.closest("dialog:modal")
    )
      return;
    event.preventDefault();
    event.stopPropagation();
    onClose();
  });

  useEffect(() => {
    const listening = new AbortController();
    const { signal } = listening;
    addEventListener("pointerdown", (event) => dismiss(event), { signal });
    // For the time in which the focus is outside; inside, the box itself hears the key.
    addEventListener("keydown", (event) => closeOnEscape(event), { signal, capture: true });
    return () => listening.abort();
  }, []);

  function handleKey(event: KeyboardEvent<HTMLDivElement>) {
    onKeyDown?.(event);
    event.stopPropagation();
    if (event.key !== "Escape" || event.defaultPrevented || event.nativeEvent.isComposing) return;
    event.preventDefault();
    onClose();
  }

  return createPortal(
    <div
      ref={ref}
      popover="manual"
      role="dialog"
      aria-label={label}
      tabIndex={-1}
      className={classNames("floating popover", className)}
      onPointerDownCapture={(event) => (pressInside.current = event.nativeEvent)}
      onFocusCapture={(event) => (focusInside.current = event.target)}
      onKeyDown={handleKey}
      onToggle={({ newState, target, currentTarget }) => {
        if (newState === "closed" && target === currentTarget) onClose();
      }}
      onClick={keepInside}
      onDoubleClick={keepInside}
      onContextMenu={keepInside}
      {...box}
    />,
    host,
  );
}

/** React would carry the event on to the row or button that opened the popover. */
function keepInside(event: SyntheticEvent) {
  event.stopPropagation();
}
