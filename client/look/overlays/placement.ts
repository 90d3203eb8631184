export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

export interface Placement {
  /** Where it stands if there is room; else it takes the opposite side. In a narrow window "right" means "below". */
  side?: "below" | "above" | "right" | "left";
  align?: "start" | "center" | "end";
  gap?: number;
}

const WINDOW_MARGIN = 8;

/** The upper left corner of a box beside its anchor, always inside the window. A point is an anchor without size. */
export function placePopupBeside(
  anchor: Point & Size,
  box: Size,
  window: Size,
  { side = "below", align = "start", gap = 0 }: Placement,
): Point {
  const across = { start: anchor.x, length: anchor.width, box: box.width, room: window.width };
  const down = { start: anchor.y, length: anchor.height, box: box.height, room: window.height };
  const roomBeside = Math.max(anchor.x, window.width - anchor.x - anchor.width) - WINDOW_MARGIN;
  return (side === "right" || side === "left") && gap + box.width <= roomBeside
    ? { x: beside(across, side === "right", gap), y: aligned(down, align) }
    : { x: aligned(across, align), y: beside(down, side !== "above", gap) };
}

interface Axis {
  start: number;
  length: number;
  box: number;
  room: number;
}

function beside(axis: Axis, preferAfter: boolean, gap: number): number {
  const after = axis.start + axis.length + gap;
  const before = axis.start - gap - axis.box;
  const [wanted, opposite] = preferAfter ? [after, before] : [before, after];
  const fits = (place: number) => inside(axis, place) === place;
  return !fits(wanted) && fits(opposite) ? opposite : inside(axis, wanted);
}

function aligned(axis: Axis, align: "start" | "center" | "end"): number {
  const share = { start: 0, center: 0.5, end: 1 }[align];
  return inside(axis, axis.start + (axis.length - axis.box) * share);
}

function inside(axis: Axis, place: number): number {
  return Math.max(WINDOW_MARGIN, Math.min(place, axis.room - axis.box - WINDOW_MARGIN));
}
