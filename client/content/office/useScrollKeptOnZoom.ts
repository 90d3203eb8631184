import { useEffect, useLayoutEffect, useRef, type RefObject } from "react";

/** What is read stays at the top left when everything in the scroller grows or shrinks. */
export function useScrollKeptOnZoom(scroller: RefObject<HTMLElement | null>, zoom: number): void {
  // At zoom 1. By the time the content has shrunk, the browser has cut the scroller's own position.
  const place = useRef({ top: 0, left: 0 });

  useLayoutEffect(() => {
    scroller.current?.scrollTo({ top: place.current.top * zoom, left: place.current.left * zoom });
  }, [scroller, zoom]);

  useEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const remember = () => (place.current = { top: element.scrollTop / zoom, left: element.scrollLeft / zoom });
    element.addEventListener("scroll", remember);
    return () => element.removeEventListener("scroll", remember);
  }, [scroller, zoom]);
}
