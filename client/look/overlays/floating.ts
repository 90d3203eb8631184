import { useEffectEvent, useLayoutEffect, type RefObject } from "react";
import { placePopupBeside, type Placement, type Point } from "./placement.ts";
import { frontDialog } from "./useFrontDialog.ts";

/** An element, or a point of the window such as the pointer's. */
export type Anchor = Element | Point;

/** Where a floating part has to be in the document: whatever is outside a modal dialog takes no input. */
export function floatingHost(): Element {
  return frontDialog() ?? document.fullscreenElement ?? document.body;
}

/** Lifts an element with `popover="manual"` above everything and keeps it beside its anchor. */
export function useFloating(ref: RefObject<HTMLElement | null>, anchor: Anchor, placement: Placement): void {
  const place = useEffectEvent(() => {
    const box = ref.current;
    if (!box || (anchor instanceof Element && !anchor.isConnected)) return;
    const { x, y } = placePopupBeside(
      anchor instanceof Element ? anchor.getBoundingClientRect() : { x: anchor.x, y: anchor.y, width: 0, height: 0 },
      { width: box.offsetWidth, height: box.offsetHeight },
      { width: innerWidth, height: innerHeight },
      placement,
    );
    box.style.left = `${Math.round(x)}px`;
    box.style.top = `${Math.round(y)}px`;
  });

  // With its source known, the Tab key goes on after the anchor instead of at the top of the page.
  const lift = useEffectEvent((box: HTMLElement) => {
    box.togglePopover({ force: true, source: anchor instanceof HTMLElement ? anchor : undefined });
  });

  const anchorKey = anchor instanceof Element ? anchor : `${anchor.x}:${anchor.y}`;
  useLayoutEffect(() => {
    const box = ref.current;
    if (!box) return;
    lift(box);
    place();
    const follow = () => place();
    const observer = new ResizeObserver(follow);
    observer.observe(box);
    addEventListener("resize", follow);
    addEventListener("scroll", follow, { capture: true });
    return () => {
      observer.disconnect();
      removeEventListener("resize", follow);
      removeEventListener("scroll", follow, { capture: true });
    };
  }, [ref, anchorKey]);
}
