// What was done to a picture by hand. Places and sizes are fractions of the source, so they hold at any resolution.

export interface Point {
  x: number;
  y: number;
}

export interface Crop extends Point {
  width: number;
  height: number;
}

export interface Stroke {
  id: string;
  color: string;
  /** A fraction of the source's width. */
  width: number;
  points: Point[];
}

/** Anchored at its top left corner. */
export interface TextLayer extends Point {
  id: string;
  text: string;
  color: string;
  /** The font size, as a fraction of the source's width. */
  size: number;
  /** Degrees, clockwise. */
  rotation?: number;
}

export interface ImageEditRecipe {
  version: 1;
  crop: Crop;
  /** 0, 90, 180 or 270 degrees clockwise, after the crop. */
  rotation: number;
  strokes: Stroke[];
  texts: TextLayer[];
}

export interface ImageEditState {
  /** `ORIGINAL_SOURCE`, or the job whose result is the picture under the recipe. */
  sourceId: string;
  recipe: ImageEditRecipe;
}

export interface ImageEditHistory {
  version: 1;
  /** Oldest first. */
  past: ImageEditState[];
  present: ImageEditState;
  /** Next first. */
  future: ImageEditState[];
}

export const ORIGINAL_SOURCE = "original";

export const defaultEditRecipe: ImageEditRecipe = {
  version: 1,
  crop: { x: 0, y: 0, width: 1, height: 1 },
  rotation: 0,
  strokes: [],
  texts: [],
};
