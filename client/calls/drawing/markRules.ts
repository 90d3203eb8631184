import { isOneOf, isRecord } from "../../../shared/untrusted.ts";

/** Shares of the surface's width and height, so that a mark means the same at every size. */
export interface DrawingPoint {
  x: number;
  y: number;
}

export const DRAWING_TOOLS = ["pen", "marker", "arrow", "rectangle", "ellipse", "text"] as const;
export type DrawingTool = (typeof DRAWING_TOOLS)[number];

export interface DrawingMark {
  id: string;
  /** On a shared screen an identity of the media room, on a sheet a user. */
  author: string;
  tool: DrawingTool;
  color: string;
  /** In pixels on a surface that is 1200 wide. */
  width: number;
  /** The path of a line, two ends or corners of a shape, or where a text begins. */
  points: readonly DrawingPoint[];
  text?: string;
}

export interface Size {
  width: number;
  height: number;
}

export interface MarkGeometry {
  points: DrawingPoint[];
  start: DrawingPoint;
  end: DrawingPoint;
  stroke: number;
  fontSize: number;
  box: DrawingPoint & Size;
  arrowPath: string;
}

export const MAX_ANNOTATION_MARKS = 80;
export const MAX_ANNOTATION_POINTS = 96;
export const MAX_MARK_TEXT = 160;
export const DRAWING_FONT = "Velmo Drawing";
export const SHEET_SIZE: Size = { width: 1920, height: 1080 };
export const MARKER = { widthFactor: 5, opacity: 0.4 };

const MAX_ID_LENGTH = 160;
const THINNEST = 1;
const WIDEST = 12;
const NOMINAL_WIDTH = 1200;
const BARB_ANGLE = 0.5;

export function isDrawingId(value: unknown): value is string {
  return typeof value === "string" && value.length > 0 && value.length <= MAX_ID_LENGTH;
}

export function isValidDrawingPoint(value: unknown): value is DrawingPoint {
  return isRecord(value) && isShare(value.x) && isShare(value.y);
}

export function isValidDrawingMark(value: unknown): value is DrawingMark {
  if (!isRecord(value)) return false;
  const { id, author, tool, color, width, points, text } = value;
  return (
    isDrawingId(id) &&
    isDrawingId(author) &&
    isOneOf(DRAWING_TOOLS, tool) &&
    typeof color === "string" &&
    /^#[0-9a-f]{6}$/i.test(color) &&
    typeof width === "number" &&
    width >= THINNEST &&
    width <= WIDEST &&
    Array.isArray(points) &&
    points.length > 0 &&
    points.length <= MAX_ANNOTATION_POINTS &&
    points.every(isValidDrawingPoint) &&
    (text === undefined || (typeof text === "string" && text.length <= MAX_MARK_TEXT))
  );
}

/** What somebody else sent, without the fields that a mark doesn't have: those could carry any amount of data. */
export function readMark(value: unknown, author?: string): DrawingMark | undefined {
  const named = author === undefined || !isRecord(value) ? value : { ...value, author };
  if (!isValidDrawingMark(named)) return undefined;
  const { id, tool, color, width, points, text } = named;
  const mark = { id, author: named.author, tool, color, width, points: points.map(({ x, y }) => ({ x, y })) };
  return text === undefined ? mark : { ...mark, text };
}

/** One bad mark must not cost the others theirs. */
export function readMarks(values: unknown): DrawingMark[] {
  return Array.isArray(values) ? values.flatMap((value) => readMark(value) ?? []) : [];
}

/** The largest place of the frame's shape within the box. A frame of unknown size fills it. */
export function fitFrameToBox(box: Size, frame: Size) {
  const [frameWidth, frameHeight] = [frame.width || box.width || 1, frame.height || box.height || 1];
  const scale = Math.min(box.width / frameWidth, box.height / frameHeight);
  const [width, height] = [frameWidth * scale, frameHeight * scale];
  return { left: (box.width - width) / 2, top: (box.height - height) / 2, width, height };
}

export function markGeometry(mark: DrawingMark, { width, height }: Size = SHEET_SIZE): MarkGeometry {
  const unit = width / NOMINAL_WIDTH;
  const stroke = mark.width * unit;
  const points = mark.points.map(({ x, y }) => ({ x: x * width, y: y * height }));
  const start = points[0] ?? { x: 0, y: 0 };
  const end = points.at(-1) ?? start;
  return {
    points,
    start,
    end,
    stroke,
    fontSize: Math.max(14 * unit, 7 * stroke),
    box: {
      x: Math.min(start.x, end.x),
      y: Math.min(start.y, end.y),
      width: Math.abs(end.x - start.x),
      height: Math.abs(end.y - start.y),
    },
    arrowPath: arrowPath(start, end, Math.max(10 * unit, 4 * stroke)),
  };
}

function arrowPath(start: DrawingPoint, end: DrawingPoint, barbLength: number): string {
  const direction = Math.atan2(end.y - start.y, end.x - start.x);
  const barb = (angle: number) => `${end.x - barbLength * Math.cos(angle)} ${end.y - barbLength * Math.sin(angle)}`;
  const tip = `${end.x} ${end.y}`;
  return `M${start.x} ${start.y}L${tip}M${barb(direction - BARB_ANGLE)}L${tip}L${barb(direction + BARB_ANGLE)}`;
}

function isShare(value: unknown): boolean {
  return typeof value === "number" && value >= 0 && value <= 1;
}
