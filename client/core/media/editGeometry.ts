// The view is the edited picture: the crop, rotated. Like the source, it runs from 0 to 1 on each axis.
import type { ImageEditRecipe, Point } from "./editRecipe.ts";

export interface Size {
  width: number;
  height: number;
}

export const EDIT_OUTPUT_MAX_EDGE = 2560;
/** A picture that is longer counts as this long, or nobody could read a long screenshot. */
const LONGEST_SHAPE = 2.2;
export const TEXT_LINE_HEIGHT = 1.2;

export function sourceToViewPoint({ x, y }: Point, { crop, rotation }: ImageEditRecipe): Point {
  return turned({ x: (x - crop.x) / crop.width, y: (y - crop.y) / crop.height }, rotation);
}

export function viewToSourcePoint(point: Point, { crop, rotation }: ImageEditRecipe): Point {
  const { x, y } = turned(point, 360 - rotation);
  return { x: crop.x + x * crop.width, y: crop.y + y * crop.height };
}

/** In whole pixels. A picture is never enlarged. */
export function editOutputSize(source: Size, recipe: ImageEditRecipe, maxEdge = EDIT_OUTPUT_MAX_EDGE): Size {
  const across = source.width * recipe.crop.width;
  const down = source.height * recipe.crop.height;
  const longest = Math.min(Math.max(across, down), LONGEST_SHAPE * Math.min(across, down));
  const scale = Math.min(1, maxEdge / longest);
  const [width, height] = [Math.max(1, Math.round(across * scale)), Math.max(1, Math.round(down * scale))];
  return recipe.rotation % 180 ? { width: height, height: width } : { width, height };
}

/** From source pixels to output pixels: exactly the crop, rotated, fills the output. */
export function editDrawTransform(source: Size, recipe: ImageEditRecipe, output: Size) {
  const origin = sourceToViewPoint({ x: 0, y: 0 }, recipe);
  const right = sourceToViewPoint({ x: 1, y: 0 }, recipe);
  const below = sourceToViewPoint({ x: 0, y: 1 }, recipe);
  return {
    a: ((right.x - origin.x) * output.width) / source.width,
    b: ((right.y - origin.y) * output.height) / source.width,
    c: ((below.x - origin.x) * output.width) / source.height,
    d: ((below.y - origin.y) * output.height) / source.height,
    e: origin.x * output.width,
    f: origin.y * output.height,
  };
}

function turned({ x, y }: Point, degrees: number): Point {
  if (degrees === 90) return { x: 1 - y, y: x };
  if (degrees === 180) return { x: 1 - x, y: 1 - y };
  return degrees === 270 ? { x: y, y: 1 - x } : { x, y };
}
