// Decoding and scaling a large photo takes a quarter of a second, which the page would stand still for.
import { encodeMediaImage, type EncodingOrder } from "./editDrawing.ts";

export interface EncodingJob extends EncodingOrder {
  source: Blob;
}

addEventListener("message", ({ data: job }: MessageEvent<EncodingJob>) => {
  createImageBitmap(job.source)
    .then((image) => encodeMediaImage({ image, width: image.width, height: image.height }, job))
    .then(
      (encoded) => postMessage(encoded),
      () => postMessage(null),
    );
});
