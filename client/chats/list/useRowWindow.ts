import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState, type RefObject } from "react";
import { flushSync } from "react-dom";
import { driftAt, ROW_PITCH, type ListLayout } from "./listLayoutRules.ts";

/** A list this short stands in the document whole, where the browser's find in page sees it. */
const WHOLE_LIST_LIMIT = 50;
const OVERSCAN = 5;

/** The numbers of the rows to draw. Keeps the view still when rows above it come or go. */
export function useRowWindow(scroller: RefObject<HTMLElement | null>, layout: ListLayout): number[] {
  const [firstInView, setFirstInView] = useState(0);
  const [rowsInView, setRowsInView] = useState(() => rowsIn(innerHeight));
  const drawnLayout = useRef(layout);
  // Noted while scrolling: asking the element during a change of the list would force a layout for every event.
  const scrollTop = useRef(0);

  const followScroll = useEffectEvent((element: HTMLElement) => {
    scrollTop.current = element.scrollTop;
    // Drawn in this very frame, or a dragged scroll bar would show blank paper.
    flushSync(() => setFirstInView(layout.indexAt(scrollTop.current)));
  });

  useEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const follow = () => followScroll(element);
    const observer = new ResizeObserver(() => element.clientHeight > 0 && setRowsInView(rowsIn(element.clientHeight)));
    observer.observe(element);
    element.addEventListener("scroll", follow, { passive: true });
    return () => {
      observer.disconnect();
      element.removeEventListener("scroll", follow);
    };
  }, [scroller]);

  useLayoutEffect(() => {
    const before = drawnLayout.current;
    drawnLayout.current = layout;
    // With the first row in view the user is watching for what comes.
    const drift = scrollTop.current > ROW_PITCH / 2 ? driftAt(scrollTop.current, before, layout) : 0;
    if (drift === 0) return;
    scrollTop.current += drift;
    scroller.current?.scrollTo({ top: scrollTop.current });
  }, [scroller, layout]);

  if (layout.count <= WHOLE_LIST_LIMIT) return range(0, layout.count);
  const first = Math.min(firstInView, layout.count - rowsInView);
  return range(Math.max(first - OVERSCAN, 0), Math.min(first + rowsInView + OVERSCAN, layout.count));
}

function rowsIn(height: number): number {
  return Math.ceil(height / ROW_PITCH) + 1;
}

function range(start: number, end: number): number[] {
  return Array.from({ length: end - start }, (_, step) => start + step);
}
