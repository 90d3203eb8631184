import { clamp } from "../../../../shared/untrusted.ts";
import {
  type DrawingMark,
  type DrawingPoint,
  type DrawingTool,
  MAX_ANNOTATION_POINTS,
  type Size,
} from "../markRules.ts";

/** What the user holds. The last three make no mark. */
export type PaletteTool = DrawingTool | "cursor" | "eraser" | "laser";

export interface HeldTool {
  tool: PaletteTool;
  color: string;
  width: number;
}

/** How far the drawing is zoomed, and moved from its place. */
export interface AnnotationViewport extends DrawingPoint {
  scale: number;
}

/** Two fingers: how far apart they are, and what lies between them. */
export interface Pinch extends DrawingPoint {
  distance: number;
}

export const WHOLE_DRAWING: AnnotationViewport = { scale: 1, x: 0, y: 0 };

const LARGEST_SCALE = 4;
const DECIMALS = 10_000;

export function pointWithin({ left, top, width, height }: Size & { left: number; top: number }, at: DrawingPoint) {
  const share = (offset: number, length: number) =>
    Math.round(clamp(offset / Math.max(length, 1), 0, 1) * DECIMALS) / DECIMALS;
  return { x: share(at.x - left, width), y: share(at.y - top, height) };
}

/** A line grows, and what is drawn from corner to corner follows with its second one. */
export function extendMark(mark: DrawingMark, point: DrawingPoint): DrawingMark {
  if (mark.tool !== "pen" && mark.tool !== "marker") return { ...mark, points: [...mark.points.slice(0, 1), point] };
  const points = [...mark.points, point];
  return { ...mark, points: points.length > MAX_ANNOTATION_POINTS ? points.toSpliced(leastPoint(points), 1) : points };
}

/** The inner point that the line misses least: with its neighbours it makes the smallest triangle. */
function leastPoint(points: readonly DrawingPoint[]): number {
  const areas = points.slice(1, -1).map(({ x, y }, index) => {
    const [before = { x, y }, after = { x, y }] = [points[index], points[index + 2]];
    return Math.abs((after.x - before.x) * (y - before.y) - (x - before.x) * (after.y - before.y));
  });
  return areas.indexOf(Math.min(...areas)) + 1;
}

export function pinchOf([a, b]: readonly DrawingPoint[]): Pinch | undefined {
  if (!a || !b) return undefined;
  return { distance: Math.hypot(b.x - a.x, b.y - a.y), x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 };
}

/** The zoomed drawing always covers its whole place. */
export function pinchedViewport(
  start: Pinch,
  now: Pinch,
  viewport: AnnotationViewport,
  { width, height }: Size,
): AnnotationViewport {
  const scale = clamp((viewport.scale * now.distance) / Math.max(start.distance, 1), 1, LARGEST_SCALE);
  const [freeX, freeY] = [(width * (scale - 1)) / 2, (height * (scale - 1)) / 2];
  return {
    scale,
    x: clamp(viewport.x + now.x - start.x, -freeX, freeX),
    y: clamp(viewport.y + now.y - start.y, -freeY, freeY),
  };
}
