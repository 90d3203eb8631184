// A picture drawn through its edits. It runs in a worker too, so it knows nothing of the page.
import { editDrawTransform, editOutputSize, type Size, TEXT_LINE_HEIGHT } from "./editGeometry.ts";
import type { ImageEditRecipe, Stroke, TextLayer } from "./editRecipe.ts";

export interface Picture extends Size {
  image: CanvasImageSource;
}

export interface EncodingOrder {
  recipe: ImageEditRecipe;
  maxEdge?: number;
  /** Otherwise it becomes a JPEG. */
  isPng: boolean | "whenTransparent";
}

type Canvas = HTMLCanvasElement | OffscreenCanvas;
type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

const EDIT_EXPORT_JPEG_QUALITY = 0.9;

/** Gives the canvas the size of the edited picture, and draws that. */
export function drawMediaImage(canvas: Canvas, picture: Picture, recipe: ImageEditRecipe, maxEdge?: number): Context {
  const context = prepareCanvas(canvas, picture, recipe, maxEdge);
  context.imageSmoothingQuality = "high";
  context.drawImage(picture.image, 0, 0, picture.width, picture.height);
  drawMarks(context, recipe, picture);
  return context;
}

/** The strokes and texts alone, to lie over the picture while they change with every move of the pointer. */
export function drawMediaMarks(canvas: Canvas, picture: Size, recipe: ImageEditRecipe): void {
  drawMarks(prepareCanvas(canvas, picture, recipe), recipe, picture);
}

export async function encodeMediaImage(picture: Picture, { recipe, maxEdge, isPng }: EncodingOrder): Promise<Blob> {
  const canvas = new OffscreenCanvas(0, 0);
  try {
    const context = drawMediaImage(canvas, picture, recipe, maxEdge);
    const type = (isPng === "whenTransparent" ? hasTransparency(context) : isPng) ? "image/png" : "image/jpeg";
    return await canvas.convertToBlob({ type, quality: EDIT_EXPORT_JPEG_QUALITY });
  } finally {
    // Gives the pixels back now instead of at the next collection.
    canvas.width = canvas.height = 0;
  }
}

function hasTransparency(context: Context): boolean {
  const { data } = context.getImageData(0, 0, context.canvas.width, context.canvas.height);
  for (let alpha = 3; alpha < data.length; alpha += 4) if (data[alpha] !== 255) return true;
  return false;
}

/** Empty, of the edited picture's size, and drawn on in pixels of the source. */
function prepareCanvas(canvas: Canvas, picture: Size, recipe: ImageEditRecipe, maxEdge?: number) {
  const output = editOutputSize(picture, recipe, maxEdge);
  Object.assign(canvas, output);
  const context = canvas.getContext("2d") as Context | null;
  if (!context) throw new Error("Редактор изображений недоступен");
  context.setTransform(editDrawTransform(picture, recipe, output));
  return context;
}

function drawMarks(context: Context, { strokes, texts }: ImageEditRecipe, picture: Size): void {
  for (const stroke of strokes) drawStroke(context, stroke, picture);
  for (const layer of texts) drawText(context, layer, picture);
}

function drawStroke(context: Context, stroke: Stroke, { width, height }: Size): void {
  const [first, second] = stroke.points;
  if (!first) return;
  context.beginPath();
  for (const { x, y } of stroke.points) context.lineTo(x * width, y * height);
  // A path without length is not painted, and a single press should leave a dot.
  if (!second) context.lineTo(first.x * width + 0.01, first.y * height + 0.01);
  context.lineWidth = stroke.width * width;
  context.strokeStyle = stroke.color;
  context.lineCap = context.lineJoin = "round";
  context.stroke();
}

function drawText(context: Context, layer: TextLayer, { width, height }: Size): void {
  const size = layer.size * width;
  context.save();
  context.translate(layer.x * width, layer.y * height);
  context.rotate(((layer.rotation ?? 0) * Math.PI) / 180);
  context.font = `600 ${size}px Arial, sans-serif`;
  context.textBaseline = "top";
  context.fillStyle = layer.color;
  layer.text.split("\n").forEach((line, index) => context.fillText(line, 0, index * size * TEXT_LINE_HEIGHT));
  context.restore();
}
