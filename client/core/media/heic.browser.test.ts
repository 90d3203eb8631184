import { expect, test, vi } from "vitest";
import { convertHeicToJpeg } from "./heic.ts";

test("a picture that the page can decode becomes a JPEG of the same size and date", async () => {
  const canvas = new OffscreenCanvas(3, 2);
  canvas.getContext("2d");
  const jpeg = await convertHeicToJpeg(new File([await canvas.convertToBlob()], "IMG_1.HEIC", { lastModified: 7 }));
  expect(jpeg).toMatchObject({ name: "IMG_1.jpg", type: "image/jpeg", lastModified: 7 });
  expect([...(await jpeg.slice(0, 2).bytes())]).toEqual([0xff, 0xd8]);
  expect(await createImageBitmap(jpeg)).toMatchObject({ width: 3, height: 2 });
});

test("a file that the converter cannot read either is refused by its name", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  await expect(convertHeicToJpeg(new File(["rubbish"], "отпуск", { type: "image/heif" }))).rejects.toThrow(
    "Не удалось преобразовать HEIC-изображение «отпуск».",
  );
});
