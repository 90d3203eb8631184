import { useEffect, useId, useRef, useState, type FocusEvent, type PointerEvent, type ReactNode } from "react";
import { createPortal } from "react-dom";
import { floatingHost, useFloating } from "./floating.ts";
import type { Placement } from "./placement.ts";

interface TriggerProps {
  "aria-describedby": string | undefined;
  onPointerEnter: (event: PointerEvent) => void;
  onPointerLeave: () => void;
  onFocus: (event: FocusEvent) => void;
  onBlur: () => void;
}

interface TooltipProps extends Pick<Placement, "side"> {
  text: ReactNode;
  /** Spreads the given properties on the element that the text explains. */
  children: (trigger: TriggerProps) => ReactNode;
}

const HOVER_DELAY_MS = 400;

/** For a text that keyboard users need too. A mere name of an icon button is its `title`. */
export function Tooltip({ text, side, children }: TooltipProps) {
  const id = useId();
  const [wish, setWish] = useState<{ anchor: Element; due: boolean } | null>(null);
  const hide = () => setWish(null);

  useEffect(() => {
    if (!wish) return;
    const listening = new AbortController();
    const options = { signal: listening.signal, capture: true };
    const timer = wish.due ? undefined : setTimeout(() => setWish({ ...wish, due: true }), HOVER_DELAY_MS);
    addEventListener("keydown", (event) => event.key === "Escape" && setWish(null), options);
    addEventListener("pointerdown", () => setWish(null), options);
    return () => {
      clearTimeout(timer);
      listening.abort();
    };
  }, [wish]);

  return (
    <>
      {children({
        "aria-describedby": wish?.due ? id : undefined,
        onPointerEnter: (event) =>
          event.pointerType !== "touch" && setWish({ anchor: event.currentTarget, due: false }),
        onPointerLeave: hide,
        onFocus: (event) =>
          event.currentTarget.matches(":focus-visible") && setWish({ anchor: event.currentTarget, due: true }),
        onBlur: hide,
      })}
      {wish?.due && (
        <TooltipBox id={id} anchor={wish.anchor} side={side}>
          {text}
        </TooltipBox>
      )}
    </>
  );
}

function TooltipBox({
  id,
  anchor,
  side,
  children,
}: Pick<Placement, "side"> & { id: string; anchor: Element; children: ReactNode }) {
  const ref = useRef<HTMLDivElement>(null);
  const [host] = useState(floatingHost);
  useFloating(ref, anchor, { side, align: "center", gap: 6 });
  return createPortal(
    <div ref={ref} id={id} popover="manual" role="tooltip" className="floating tooltip">
      {children}
    </div>,
    host,
  );
}
