/** What a file input offers as pictures: some browsers do not count HEIC among them. */
export const PICTURE_TYPES = "image/*,.heic,.heif,image/heic,image/heif";

const JPEG_QUALITY = 0.92;
const HEIC_TYPE = /^image\/hei[cf](-sequence)?$/i;
const HEIC_EXTENSION = /\.hei[cf]$/i;

export function isHeicFile(file: File): boolean {
  return isHeicAttachment({ filename: file.name, mimeType: file.type });
}

export function isHeicAttachment({ filename, mimeType }: { filename?: string; mimeType?: string }): boolean {
  return HEIC_TYPE.test(mimeType?.trim() ?? "") || HEIC_EXTENSION.test(filename?.trim() ?? "");
}

export function heicJpegFileName(name: string): string {
  return `${(name.trim() || "image.heic").replace(HEIC_EXTENSION, "")}.jpg`;
}

/** Phones take HEIC pictures, which most receivers cannot show. Any other file comes back as it is. */
export async function convertHeicToJpeg(file: File): Promise<File> {
  if (!isHeicFile(file)) return file;
  try {
    const jpeg = await decodeHeic(file);
    return new File([jpeg], heicJpegFileName(file.name), { type: "image/jpeg", lastModified: file.lastModified });
  } catch (cause) {
    console.error("Failed to convert HEIC image", cause);
    throw new Error(`Не удалось преобразовать HEIC-изображение «${file.name}».`, { cause });
  }
}

/** @public For a plain list of files. */
export function convertHeicFiles(files: readonly File[]): Promise<File[]> {
  return Promise.all(files.map(convertHeicToJpeg));
}

/** The converter weighs megabytes, so it is loaded only where the page cannot decode the picture itself. */
export async function decodeHeic(picture: Blob): Promise<Blob> {
  try {
    return await reencodeImageAsJpeg(picture);
  } catch {
    const { heicTo } = await import("heic-to/csp");
    const jpeg = await heicTo({ blob: picture, type: "image/jpeg", quality: JPEG_QUALITY });
    if (!jpeg?.size) throw new Error("converter returned no image");
    return jpeg;
  }
}

export async function reencodeImageAsJpeg(picture: Blob): Promise<Blob> {
  const canvas = document.createElement("canvas");
  const image = new Image();
  image.src = URL.createObjectURL(picture);
  try {
    await image.decode().catch((cause: unknown) => {
      throw new Error("Browser cannot decode image", { cause });
    });
    canvas.width = image.naturalWidth;
    canvas.height = image.naturalHeight;
    const context = canvas.getContext("2d");
    if (!context) throw new Error("Canvas is unavailable");
    context.drawImage(image, 0, 0);
    const jpeg = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, "image/jpeg", JPEG_QUALITY));
    if (!jpeg) throw new Error("Browser could not encode JPEG");
    return jpeg;
  } finally {
    URL.revokeObjectURL(image.src);
    // Gives the pixels back now instead of at the next collection.
    canvas.width = canvas.height = 0;
  }
}
