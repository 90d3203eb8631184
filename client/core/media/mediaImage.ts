// From an attached file to pixels, and back to the file that is uploaded.
import { isAnimatedImage } from "./animatedImage.ts";
import { cloneFileAsAttachmentMode } from "./attachedFiles.ts";
import { encodeMediaImage, type EncodingOrder, type Picture } from "./editDrawing.ts";
import { currentEditSource } from "./editHistory.ts";
import { defaultEditRecipe, type ImageEditRecipe } from "./editRecipe.ts";
import type { EncodingJob } from "./encodingWorker.ts";
// Inline, so that a photo is prepared without the network too.
// oxlint-disable-next-line import/default -- the bundler makes this export
import EncodingWorker from "./encodingWorker.ts?worker&inline";
import { editMetaOf, getFileEditMeta, setFileEditMeta } from "./fileEditMeta.ts";
import { convertHeicToJpeg, isHeicFile } from "./heic.ts";

/** Its owner has to dispose of it. */
export interface DecodedImage extends Picture {
  url: string;
  editable: boolean;
  dispose(): void;
}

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
    // Without the attribute Chromium would keep the picture for ever.
    image.src = "";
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

/** One at a time, so that a strip of large photos does not decode them all at once. */
export function mediaThumbnailBlob(file: File): Promise<Blob> {
  return once(thumbnails, file, () => {
    const { source, recipe } = shownEditOf(file);
    const order = { recipe, maxEdge: THUMBNAIL_EDGE, isPng: true };
    const job = thumbnailQueue.then(() => encode(source, order, "Превью недоступно"));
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
  let rendered: File;
  if (await isEditable(source).catch(() => false)) {
    const isPng = source.type === "image/webp" ? "whenTransparent" : source.type === "image/png";
    const blob = await encode(source, { recipe: meta.recipe, isPng }, "Не удалось сохранить изображение");
    const name = meta.original.name.replace(/\.[^.]*$/, "") + (blob.type === "image/png" ? ".png" : ".jpg");
    rendered = new File([blob], name, { type: blob.type });
  } else {
    rendered = cloneFileAsAttachmentMode(file, false);
  }
  // One that goes unchanged may be broken, and fails here.
  const { width, height, dispose } = await decodeMediaImage(rendered);
  dispose();
  return setFileEditMeta(rendered, { ...meta, asFile: false, prepared: { width, height } });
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

/** The page takes over where the worker fails: it also opens an SVG or a photo cut short, and can say what is wrong. */
async function encode(source: File, order: EncodingOrder, failure: string): Promise<Blob> {
  const encoded = await encodeInWorker({ ...order, source: await displayableImageBlob(source) });
  if (encoded) return encoded;
  const picture = await decodeMediaImage(source);
  try {
    return await encodeMediaImage(picture, order);
  } catch (cause) {
    throw new Error(failure, { cause });
  } finally {
    picture.dispose();
  }
}

/** A worker for each picture: its memory goes with it. */
async function encodeInWorker(job: EncodingJob): Promise<Blob | null> {
  const worker = new EncodingWorker();
  try {
    return await new Promise((resolve) => {
      worker.addEventListener("message", ({ data }: MessageEvent<Blob | null>) => resolve(data));
      worker.addEventListener("error", () => resolve(null));
      worker.postMessage(job);
    });
  } finally {
    worker.terminate();
  }
}
