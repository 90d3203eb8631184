import { createCanvas } from "@napi-rs/canvas";
import type { Page } from "playwright";

export interface PickedFile {
  name: string;
  mimeType: string;
  buffer: Buffer;
}

declare global {
  /** Every track that `plugMicrophone` has handed out. */
  var microphoneTracks: MediaStreamTrack[];
}

export const named = (page: Page, name: string) => page.getByRole("button", { name, exact: true });

/** Ridges under a low sun, in the given hue. */
export function photo(name: string, hue = 200, width = 1200, height = 800): PickedFile {
  const canvas = createCanvas(width, height);
  const context = canvas.getContext("2d");
  const sky = context.createLinearGradient(0, 0, 0, height / 2);
  sky.addColorStop(0, `hsl(${hue}, 45%, 55%)`);
  sky.addColorStop(1, "#f6dfc4");
  context.fillStyle = sky;
  context.fillRect(0, 0, width, height);
  for (const ridge of [0, 1, 2, 3]) {
    context.beginPath();
    context.moveTo(0, height);
    for (let x = 0; x <= width; x += 8) {
      context.lineTo(
        x,
        height * (0.48 + ridge * 0.13 + Math.sin(x / 130 + ridge * 2) * 0.04 + Math.sin(x / 41) * 0.01),
      );
    }
    context.lineTo(width, height);
    context.fillStyle = `hsl(${hue}, 22%, ${68 - ridge * 16}%)`;
    context.fill();
  }
  return { name, mimeType: "image/jpeg", buffer: canvas.toBuffer("image/jpeg") };
}

export function textFile(name: string, text = "Смета на запуск", mimeType = "text/plain"): PickedFile {
  return { name, mimeType, buffer: Buffer.from(text) };
}

export async function pick(page: Page, item: "Изображение" | "Файл", files: PickedFile[]): Promise<void> {
  await named(page, "Вложения").click();
  const chooser = page.waitForEvent("filechooser");
  await page.getByRole("menuitem", { name: item }).click();
  await (await chooser).setFiles(files);
}

/** What a drag from a file manager carries. */
export function dragged(page: Page, { name, mimeType, buffer }: PickedFile) {
  return page.evaluateHandle(
    ({ bytes, fileName, type }) => {
      const transfer = new DataTransfer();
      transfer.items.add(new File([new Uint8Array(bytes)], fileName, { type }));
      return transfer;
    },
    { bytes: [...buffer], fileName: name, type: mimeType },
  );
}

/** Drags over the picture in the editor; the places are fractions of it. */
export async function dragOverPhoto(page: Page, ...places: [number, number][]): Promise<void> {
  const box = await page.getByRole("img", { name: "Изображение целиком" }).boundingBox();
  if (!box) throw new Error("No picture is on the stage");
  for (const [index, [x, y]] of places.entries()) {
    await page.mouse.move(box.x + x * box.width, box.y + y * box.height);
    if (index === 0) await page.mouse.down();
  }
  await page.mouse.up();
}

/** A microphone that hums. */
export function plugMicrophone(page: Page): Promise<void> {
  return page.evaluate(() => {
    globalThis.microphoneTracks = [];
    navigator.mediaDevices.getUserMedia = async () => {
      const context = new AudioContext();
      const [hum, output] = [context.createOscillator(), context.createMediaStreamDestination()];
      hum.connect(output);
      hum.start();
      microphoneTracks.push(...output.stream.getTracks());
      return output.stream;
    };
  });
}
