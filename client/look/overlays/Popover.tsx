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
import { useOwnEnters } from "../keyboard/useOwnEnters.ts";
import { floatingHost, useFloating, type Anchor } from "./floating.ts";
import type { Placement } from "./placement.ts";
import { rememberCaret } from "./rememberCaret.ts";
import { repeatFocusEvent } from "./repeatFocusEvent.ts";

export interface PopoverProps extends Placement, HTMLAttributes<HTMLDivElement> {
  anchor: Anchor;
  label: string;
  /** Escape, a press outside, or the user scrolling the anchor away. A press on the anchor is left to the anchor. */
  onClose: () => void;
  /** Selector of what takes the focus, else the box does; `false` leaves the focus where it is. */
  initialFocus?: string | false;
}

const ANCHOR_GAP = 6;

/** Open while it is mounted. When it goes, the focus returns to where it was. */
export function Popover({
  anchor,
  side,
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
  const lastTouched = useRef<Node>(null);
  const [openedAt] = useState(() => (anchor instanceof Element ? anchor.getBoundingClientRect() : null));
  useFloating(ref, anchor, { side, align, gap });
  useOwnEnters(ref);

  useLayoutEffect(() => {
    const element = ref.current;
    const opener = document.activeElement;
    const restoreCaret = rememberCaret();
    if (element && initialFocus)
      (element.querySelector<HTMLElement>(initialFocus) ?? element).focus({ preventScroll: true });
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

  const dismiss = useEffectEvent((event: Event) => {
    const target = event.target instanceof Node ? event.target : null;
    const anchorElement = anchor instanceof Element ? anchor : null;
    if (event.type === "scroll") {
      // A page also scrolls by itself: to what was pressed, or to what has just come.
      const isByHand = target?.contains(lastTouched.current);
      if (isByHand && anchorElement && target?.contains(anchorElement) && isFarFrom(openedAt, anchorElement)) onClose();
      return;
    }
    lastTouched.current = target;
    if (event.type === "pointerdown" && pressInside.current !== event && !anchorElement?.contains(target)) onClose();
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
    addEventListener("wheel", (event) => dismiss(event), { signal, passive: true });
    addEventListener("scroll", (event) => dismiss(event), { signal, capture: true });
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
      onClick={keepInside}
      onDoubleClick={keepInside}
      onContextMenu={keepInside}
      {...box}
    />,
    host,
  );
}

/** A finger that only rests on the touchpad moves a page by some pixels. */
function isFarFrom(place: DOMRect | null, anchor: Element): boolean {
  const { left, top, height } = anchor.getBoundingClientRect();
  return place !== null && Math.hypot(left - place.left, top - place.top) > height / 2;
}

/** React would carry the event on to the row or button that opened the popover. */
function keepInside(event: SyntheticEvent) {
  event.stopPropagation();
}
