import type { Outcome } from "../../../shared/desktop/bridge.ts";
import { isDesktop, tellHost } from "../../core/desktop/bridge.ts";

/** Tells whether the picture is on the clipboard now. */
export async function copyImageFromUrl(address: string): Promise<boolean> {
  try {
    const response = await fetch(address);
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    const image = await response.blob();
    if (!image.type.startsWith("image/")) throw new Error(`Not a picture: ${image.type || "unknown"}`);
    return (await copyImageToClipboard(image.type === "image/png" ? image : await asPng(image))).ok;
  } catch (error) {
    console.warn("Failed to copy image attachment", error);
    return false;
  }
}

/** The one kind of picture that every clipboard takes. */
async function asPng(picture: Blob): Promise<Blob> {
  const image = new Image();
  image.src = URL.createObjectURL(picture);
  try {
    await image.decode();
    const canvas = new OffscreenCanvas(image.naturalWidth, image.naturalHeight);
    canvas.getContext("2d")?.drawImage(image, 0, 0);
    return await canvas.convertToBlob();
  } finally {
    URL.revokeObjectURL(image.src);
  }
}

async function copyImageToClipboard(image: Blob): Promise<Outcome> {
  const mimeType = image.type || "image/png";
  if (isDesktop()) {
    const { ok } = await tellHost(async (bridge) => bridge.copyImage({ bytes: await image.bytes(), mimeType }));
    if (ok) return { ok };
  }
  try {
    await navigator.clipboard.write([new ClipboardItem({ [mimeType]: image.slice(0, image.size, mimeType) })]);
    return { ok: true };
  } catch {
    return { ok: false };
  }
}
