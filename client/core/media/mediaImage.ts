// From an attached file to pixels, and back to the file that is uploaded.
import { isAnimatedImage } from "./animatedImage.ts";
import { cloneFileAsAttachmentMode } from "./attachedFiles.ts";
import { editDrawTransform, editOutputSize, type Size, TEXT_LINE_HEIGHT } from "./editGeometry.ts";
import { currentEditSource } from "./editHistory.ts";
import { defaultEditRecipe, type ImageEditRecipe, type Stroke, type TextLayer } from "./editRecipe.ts";
import { editMetaOf, getFileEditMeta, setFileEditMeta } from "./fileEditMeta.ts";
import { convertHeicToJpeg, isHeicFile } from "./heic.ts";

/** Its owner has to dispose of it. */
export interface DecodedImage extends Size {
  image: HTMLImageElement;
  url: string;
  editable: boolean;
  dispose(): void;
}

const EDIT_EXPORT_JPEG_QUALITY = 0.9;
const THUMBNAIL_EDGE = 160;
const UNREADABLE_TEXT = "Не удалось открыть изображение. Можно отправить оригинальным файлом.";

const heicConversions = new WeakMap<File, Promise<File>>();
const thumbnails = new WeakMap<File, Promise<Blob>>();
let thumbnailQueue: Promise<unknown> = Promise.resolve();

/** What an attachment looks like as it stands. An original shows none of its edits. */
export function shownEditOf(file: File): { source: File; recipe: ImageEditRecipe } {
  const meta = getFileEditMeta(file);
  if (meta?.asFile) return { source: meta.original, recipe: defaultEditRecipe };
  return { source: currentEditSource(file), recipe: meta?.recipe ?? defaultEditRecipe };
}

export async function decodeMediaImage(source: File): Promise<DecodedImage> {
  const url = URL.createObjectURL(await displayableImageBlob(source));
  const image = new Image();
  const dispose = () => {
    image.removeAttribute("src");
    URL.revokeObjectURL(url);
  };
  try {
    // Not `decode()`: that also fails for a sound picture while other large ones fill the decoder's memory.
    await new Promise((resolve, reject) => Object.assign(image, { onload: resolve, onerror: reject, src: url }));
    const editable = await isEditable(source);
    return { image, url, width: image.naturalWidth || 1, height: image.naturalHeight || 1, editable, dispose };
  } catch (cause) {
    dispose();
    throw new Error(UNREADABLE_TEXT, { cause });
  }
}

/** Gives the canvas the size of the edited picture, and draws that. */
export function drawMediaImage(
  canvas: HTMLCanvasElement,
  picture: DecodedImage,
  recipe: ImageEditRecipe,
  maxEdge?: number,
): CanvasRenderingContext2D {
  const context = prepareCanvas(canvas, picture, recipe, maxEdge);
  context.imageSmoothingQuality = "high";
  context.drawImage(picture.image, 0, 0, picture.width, picture.height);
  drawMarks(context, recipe, picture);
  return context;
}

/** The strokes and texts alone, to lie over the picture while they change with every move of the pointer. */
export function drawMediaMarks(canvas: HTMLCanvasElement, picture: Size, recipe: ImageEditRecipe): void {
  drawMarks(prepareCanvas(canvas, picture, recipe), recipe, picture);
}

/** One at a time, so that a strip of large photos does not decode them all at once. */
export function mediaThumbnailBlob(file: File): Promise<Blob> {
  return once(thumbnails, file, () => {
    const { source, recipe } = shownEditOf(file);
    const job = thumbnailQueue.then(() =>
      withPicture(source, (picture, canvas) => {
        drawMediaImage(canvas, picture, recipe, THUMBNAIL_EDGE);
        return encode(canvas, "image/png", "Превью недоступно");
      }),
    );
    thumbnailQueue = Promise.allSettled([job]);
    return job;
  });
}

export function needsRendering(file: File): boolean {
  const meta = getFileEditMeta(file);
  return meta !== undefined && !meta.prepared && !meta.asFile;
}

/** The file to upload. It always starts from the original or an AI result, never from an earlier export. */
export async function renderMediaFile(file: File, asFile = editMetaOf(file).asFile): Promise<File> {
  if (asFile) return cloneFileAsAttachmentMode(file, true);
  const meta = editMetaOf(file);
  const source = currentEditSource(file);
  const rendered = await withPicture(source, async (picture, canvas) => {
    if (!picture.editable) return cloneFileAsAttachmentMode(file, false);
    const context = drawMediaImage(canvas, picture, meta.recipe);
    const isPng = source.type === "image/png" || (source.type === "image/webp" && hasTransparency(context));
    const blob = await encode(canvas, isPng ? "image/png" : "image/jpeg", "Не удалось сохранить изображение");
    const name = meta.original.name.replace(/\.[^.]*$/, "") + (isPng ? ".png" : ".jpg");
    return new File([blob], name, { type: blob.type });
  });
  return setFileEditMeta(rendered, { ...meta, asFile: false, prepared: true });
}

async function displayableImageBlob(source: File): Promise<Blob> {
  return isHeicFile(source) ? once(heicConversions, source, () => convertHeicToJpeg(source)) : source;
}

async function isEditable(source: File): Promise<boolean> {
  if (source.type === "image/jpeg" || isHeicFile(source)) return true;
  if (source.type !== "image/png" && source.type !== "image/webp") return false;
  return !isAnimatedImage(await source.arrayBuffer(), source.type);
}

/** A failure is forgotten, so that the next call tries again. */
function once<T>(cache: WeakMap<File, Promise<T>>, file: File, make: () => Promise<T>): Promise<T> {
  const known = cache.get(file);
  if (known) return known;
  const made = make();
  cache.set(file, made);
  made.catch(() => cache.delete(file));
  return made;
}

async function withPicture<T>(source: File, work: (picture: DecodedImage, canvas: HTMLCanvasElement) => Promise<T>) {
  const picture = await decodeMediaImage(source);
  const canvas = document.createElement("canvas");
  try {
    return await work(picture, canvas);
  } finally {
    picture.dispose();
    canvas.width = canvas.height = 0;
  }
}

async function encode(canvas: HTMLCanvasElement, type: string, failure: string): Promise<Blob> {
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, EDIT_EXPORT_JPEG_QUALITY));
  if (!blob) throw new Error(failure);
  return blob;
}

function hasTransparency(context: CanvasRenderingContext2D): boolean {
  const { data } = context.getImageData(0, 0, context.canvas.width, context.canvas.height);
  for (let alpha = 3; alpha < data.length; alpha += 4) if (data[alpha] !== 255) return true;
  return false;
}

/** Empty, of the edited picture's size, and drawn on in pixels of the source. */
function prepareCanvas(canvas: HTMLCanvasElement, picture: Size, recipe: ImageEditRecipe, maxEdge?: number) {
  const output = editOutputSize(picture, recipe, maxEdge);
  Object.assign(canvas, output);
  const context = canvas.getContext("2d");
  if (!context) throw new Error("Редактор изображений недоступен");
  context.setTransform(editDrawTransform(picture, recipe, output));
  return context;
}

function drawMarks(context: CanvasRenderingContext2D, { strokes, texts }: ImageEditRecipe, picture: Size): void {
  for (const stroke of strokes) drawStroke(context, stroke, picture);
  for (const layer of texts) drawText(context, layer, picture);
}

function drawStroke(context: CanvasRenderingContext2D, stroke: Stroke, { width, height }: Size): void {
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

function drawText(context: CanvasRenderingContext2D, layer: TextLayer, { width, height }: Size): void {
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
