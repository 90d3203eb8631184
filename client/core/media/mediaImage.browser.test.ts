import { expect, test } from "vitest";
import { withFileEditMeta } from "./editHistory.ts";
import { defaultEditRecipe } from "./editRecipe.ts";
import { mediaThumbnailBlob, renderMediaFile } from "./mediaImage.ts";

const GIF = "R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7";
const EXIF_TURNED_RIGHT = "/+EAIkV4aWYAAE1NACoAAAAIAAEBEgADAAAAAQAGAAAAAAAA";

/** 400 × 200: red on the left; on the right blue, or nothing. */
async function picture(name: string, type: string, isOpaque = true): Promise<File> {
  const canvas = new OffscreenCanvas(400, 200);
  const context = canvas.getContext("2d") ?? expect.unreachable();
  context.fillStyle = "#00f";
  if (isOpaque) context.fillRect(0, 0, 400, 200);
  context.fillStyle = "#f00";
  context.fillRect(0, 0, 200, 200);
  return new File([await canvas.convertToBlob({ type })], name, { type });
}

async function pixelsOf(blob: Blob) {
  const bitmap = await createImageBitmap(blob);
  const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext("2d") ?? expect.unreachable();
  context.drawImage(bitmap, 0, 0);
  const at = (x: number, y: number) => context.getImageData(x, y, 1, 1).data.slice(0, 3).join();
  return { size: [bitmap.width, bitmap.height], at };
}

test.each([
  ["photo.final.jpeg", "image/jpeg", true, "photo.final.jpg image/jpeg"],
  ["scan", "image/png", true, "scan.png image/png"],
  ["a.webp", "image/webp", true, "a.jpg image/jpeg"],
  ["a.webp", "image/webp", false, "a.png image/png"],
])("%s (%s, opaque: %s) goes as %s", async (name, type, isOpaque, expected) => {
  const rendered = await renderMediaFile(await picture(name, type, isOpaque));
  expect(`${rendered.name} ${rendered.type}`).toBe(expected);
});

test("crop, turn and a dot are drawn once, however often the file is rendered; an original shows none of them", async () => {
  const original = await picture("a.png", "image/png");
  const strokes = [{ id: "dot", color: "#0f0", width: 0.05, points: [{ x: 0.375, y: 0.125 }] }];
  const recipe = { ...defaultEditRecipe, rotation: 90, crop: { x: 0.25, y: 0, width: 0.5, height: 0.5 }, strokes };
  const edited = await renderMediaFile(await renderMediaFile(withFileEditMeta(original, { recipe })));
  const { size, at } = await pixelsOf(edited);
  expect([size, at(10, 10), at(10, 190), at(75, 50)]).toEqual([[100, 200], "255,0,0", "0,0,255", "0,255,0"]);

  const asFile = await renderMediaFile(edited, true);
  expect(await asFile.bytes()).toEqual(await original.bytes());
  expect((await pixelsOf(await mediaThumbnailBlob(asFile))).size).toEqual([160, 80]);
});

test("an animation goes untouched, and a broken picture holds up no other thumbnail", async () => {
  const gif = new File([Uint8Array.from(atob(GIF), (byte) => byte.charCodeAt(0))], "a.gif", { type: "image/gif" });
  expect(await (await renderMediaFile(gif)).bytes()).toEqual(await gif.bytes());

  const broken = new File(["no picture"], "a.jpg", { type: "image/jpeg" });
  const [failed, next] = [mediaThumbnailBlob(broken), mediaThumbnailBlob(gif)];
  await expect(failed).rejects.toThrow("Можно отправить оригинальным файлом.");
  expect((await next).type).toBe("image/png");
});

test("a photo that its camera marks as turned goes upright, and a drawing in SVG gets its thumbnail", async () => {
  const jpeg = await picture("a.jpg", "image/jpeg");
  const turnedRight = Uint8Array.from(atob(EXIF_TURNED_RIGHT), (byte) => byte.charCodeAt(0));
  const photo = new File([jpeg.slice(0, 2), turnedRight, jpeg.slice(2)], "a.jpg", { type: "image/jpeg" });
  expect((await pixelsOf(await renderMediaFile(photo))).size).toEqual([200, 400]);

  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="320" height="80"/>';
  const thumbnail = await mediaThumbnailBlob(new File([svg], "a.svg", { type: "image/svg+xml" }));
  expect((await pixelsOf(thumbnail)).size).toEqual([291, 73]);
});
