import { useLayoutEffect, useState, type RefObject } from "react";
import type { AxisWindow } from "./axisRules.ts";

export interface SheetViewport {
  readonly width: number;
  readonly height: number;
  /** What is drawn: the view, and a margin for the scrolling that comes before the next drawing. */
  readonly rowWindow: AxisWindow;
  readonly columnWindow: AxisWindow;
}

/** The browser moves the sheet by itself; the cells change only once in so many pixels. */
const STEP_PX = 120;

export function useSheetViewport(ref: RefObject<HTMLElement | null>): SheetViewport {
  const [top, setTop] = useState(0);
  const [left, setLeft] = useState(0);
  const [width, setWidth] = useState(900);
  const [height, setHeight] = useState(600);

  useLayoutEffect(() => {
    const element = ref.current;
    if (!element) return;
    const measure = () => {
      setTop(Math.round(element.scrollTop / STEP_PX) * STEP_PX);
      setLeft(Math.round(element.scrollLeft / STEP_PX) * STEP_PX);
      setWidth(element.clientWidth);
      setHeight(element.clientHeight);
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    element.addEventListener("scroll", measure);
    return () => {
      observer.disconnect();
      element.removeEventListener("scroll", measure);
    };
  }, [ref]);

  const around = (start: number, length: number) => ({ start: start - 2 * STEP_PX, length: length + 4 * STEP_PX });
  return { width, height, rowWindow: around(top, height), columnWindow: around(left, width) };
}
