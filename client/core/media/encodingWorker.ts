// Decoding and scaling a large photo takes a quarter of a second, which the page would stand still for.
import { encodeMediaImage, type EncodingOrder, PHOTO_FONT } from "./editDrawing.ts";

export interface EncodingJob extends EncodingOrder {
  source: Blob;
  /** Of the font for texts, since the page's fonts are not known here. */
  fontUrl: string;
}

addEventListener("message", ({ data: job }: MessageEvent<EncodingJob>) => {
  Promise.all([createImageBitmap(job.source), job.recipe.texts.length > 0 && addFont(job.fontUrl)])
    .then(([image]) => encodeMediaImage({ image, width: image.width, height: image.height }, job))
    .then(
      (encoded) => postMessage(encoded),
      () => postMessage(null),
    );
});

async function addFont(url: string): Promise<void> {
  const { family, ...face } = PHOTO_FONT;
  const { fonts } = globalThis as unknown as FontFaceSource;
  fonts.add(await new FontFace(family, `url("${url}")`, face).load());
}
