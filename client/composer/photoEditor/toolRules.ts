import { type Size, TEXT_LINE_HEIGHT, viewToSourcePoint } from "../../core/media/editGeometry.ts";
import type { ImageEditRecipe, Point, TextLayer } from "../../core/media/editRecipe.ts";
import {
  bounded,
  cropFromDrag,
  type CropPreset,
  cropRatioOf,
  fixedCornerFor,
  isInsideCrop,
  normalizeCrop,
} from "./cropRules.ts";

export type PhotoTool = "crop" | "draw" | "text";

/** A tool at work. Nothing of it reaches the attachment until it is applied. */
export interface ToolWork {
  tool: PhotoTool;
  recipe: ImageEditRecipe;
  preset: CropPreset;
  selectedTextId: string;
}

export interface Brush {
  color: string;
  strokeWidth: number;
}

export interface Press {
  /** On the source picture. */
  point: Point;
  /** How far from a corner of the crop a press still takes it. */
  reach: Size;
  picture: Size;
  brush: Brush;
  /** For what the press creates. */
  id: string;
}

/** What a press did, and what each following move of the pointer does to the recipe. */
export interface Drag {
  work: ToolWork;
  moveTo?(point: Point, recipe: ImageEditRecipe): ImageEditRecipe;
}

export const DEFAULT_TEXT_SIZE = 0.06;
const TEXT_MARGIN = 0.025;
/** Of bold capitals. */
const LETTER_WIDTH = 0.75;

export function beginDrag(work: ToolWork, press: Press): Drag {
  if (work.tool === "crop") return dragCrop(work, press);
  return work.tool === "draw" ? dragStroke(work, press) : dragText(work, press);
}

/** The new text reads upright in the result, however the picture is turned. */
export function withNewText(work: ToolWork, id: string, color: string): ToolWork {
  const { recipe } = work;
  const anchor = viewToSourcePoint({ x: 0.3, y: 0.4 }, recipe);
  const layer = { id, text: "Текст", color, size: DEFAULT_TEXT_SIZE, rotation: -recipe.rotation, ...anchor };
  return { ...work, selectedTextId: id, recipe: { ...recipe, texts: [...recipe.texts, layer] } };
}

export function withTextChanged(recipe: ImageEditRecipe, id: string, changes: Partial<TextLayer>): ImageEditRecipe {
  function change(layer: TextLayer): TextLayer {
    const changed = { ...layer, ...changes };
    return "text" in changes || "size" in changes ? keptInside(changed, recipe) : changed;
  }
  return { ...recipe, texts: recipe.texts.map((layer) => (layer.id === id ? change(layer) : layer)) };
}

/** A text that grows out of an upright picture moves to the left, as far as there is room. */
function keptInside(layer: TextLayer, { crop, rotation }: ImageEditRecipe): TextLayer {
  if (rotation !== 0 || layer.rotation) return layer;
  const lastStart = crop.x + crop.width - textWidth(layer);
  return { ...layer, x: Math.min(layer.x, Math.max(crop.x, lastStart)) };
}

/** About, in widths of the picture. */
function textWidth({ text, size }: TextLayer): number {
  return Math.max(1, ...text.split("\n").map((line) => line.length)) * size * LETTER_WIDTH;
}

export function hitTestTextLayer(point: Point, layer: TextLayer, { width, height }: Size): boolean {
  // In widths of the picture on both axes, like the layer's size.
  const [dx, dy] = [point.x - layer.x, ((point.y - layer.y) * height) / width];
  const angle = (-(layer.rotation ?? 0) * Math.PI) / 180;
  const along = dx * Math.cos(angle) - dy * Math.sin(angle);
  const below = dx * Math.sin(angle) + dy * Math.cos(angle);
  const isWithin = (offset: number, length: number) => offset >= -TEXT_MARGIN && offset <= length + TEXT_MARGIN;
  return (
    isWithin(along, textWidth(layer)) && isWithin(below, layer.text.split("\n").length * layer.size * TEXT_LINE_HEIGHT)
  );
}

function dragCrop(work: ToolWork, { point: start, reach, picture }: Press): Drag {
  const { crop } = work.recipe;
  const corner = fixedCornerFor(start, crop, reach);
  const ratio = cropRatioOf(work.preset.ratio, picture);
  const cropAt =
    !corner && isInsideCrop(start, crop)
      ? (point: Point) => normalizeCrop({ ...crop, ...shifted(crop, start, point) })
      : (point: Point) => cropFromDrag(corner ?? start, point, ratio);
  return { work, moveTo: (point, recipe) => ({ ...recipe, crop: cropAt(point) }) };
}

function dragStroke(work: ToolWork, { point: start, brush, id }: Press): Drag {
  const stroke = { id, color: brush.color, width: brush.strokeWidth, points: [start] };
  return {
    work: { ...work, recipe: { ...work.recipe, strokes: [...work.recipe.strokes, stroke] } },
    moveTo: (point, recipe) => ({
      ...recipe,
      strokes: recipe.strokes.map((held) => (held.id === id ? { ...held, points: [...held.points, point] } : held)),
    }),
  };
}

function dragText(work: ToolWork, { point: start, picture }: Press): Drag {
  const layer = work.recipe.texts.findLast((held) => hitTestTextLayer(start, held, picture));
  if (!layer) return { work };
  return {
    work: { ...work, selectedTextId: layer.id },
    moveTo: (point, recipe) => withTextChanged(recipe, layer.id, shifted(layer, start, point)),
  };
}

function shifted(place: Point, from: Point, to: Point): Point {
  return { x: bounded(place.x + to.x - from.x), y: bounded(place.y + to.y - from.y) };
}
