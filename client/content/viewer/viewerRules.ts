/** A place in a scrolled area, each way from 0 to 1. */
export interface ScrollAnchor {
  readonly x: number;
  readonly y: number;
}

type ScrollArea = Pick<
  Element,
  "scrollLeft" | "scrollTop" | "scrollWidth" | "scrollHeight" | "clientWidth" | "clientHeight"
>;

export const VIEWER_MIN_ZOOM = 0.5;
export const VIEWER_MAX_ZOOM = 4;
export const VIEWER_ZOOM_STEP = 0.25;
const VIEWER_WHEEL_ZOOM_RATE = 0.0035;

export function clampViewerZoom(zoom: number, maxZoom = VIEWER_MAX_ZOOM): number {
  return Math.round(Math.min(Math.max(zoom, VIEWER_MIN_ZOOM), maxZoom) * 100) / 100;
}

export function zoomAfterWheel(zoom: number, deltaY: number): number {
  return zoom * (1 - deltaY * VIEWER_WHEEL_ZOOM_RATE);
}

/** What is in the middle of the view. */
export function captureScrollAnchor(area: ScrollArea): ScrollAnchor {
  const middle = (offset: number, seen: number, whole: number) => (whole > 0 ? (offset + seen / 2) / whole : 0.5);
  return {
    x: middle(area.scrollLeft, area.clientWidth, area.scrollWidth),
    y: middle(area.scrollTop, area.clientHeight, area.scrollHeight),
  };
}

/** The browser keeps the result within the area. */
export function scrollForAnchor(area: ScrollArea, { x, y }: ScrollAnchor): { left: number; top: number } {
  return { left: x * area.scrollWidth - area.clientWidth / 2, top: y * area.scrollHeight - area.clientHeight / 2 };
}

export function isDownwardSwipe(dx: number, dy: number): boolean {
  return dy > 1.2 * Math.abs(dx);
}

/** A long pull, or a short and quick one. */
export function swipeCloses(dy: number, elapsedMs: number): boolean {
  return dy >= 110 || (dy >= 44 && dy / Math.max(elapsedMs, 1) >= 0.75);
}
