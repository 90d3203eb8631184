/*
 * Makes JPEG pictures by script, from an uploaded image or from a prompt alone. One path loads the
 * source, scales it down and draws it through canvas filters; the other draws a landscape of fixed
 * size. Both look for Russian word stems in the prompt first and fall back on a number from its
 * hash, so nothing is random and the same prompt leads to the same choices.
 */
import { hash } from "node:crypto";
import { type Canvas, createCanvas, loadImage } from "@napi-rs/canvas";
import type { UploadedFile } from "../../fileStore.ts";

const MAX_EDGE = 1600;
const COVER = { width: 1280, height: 640 };

/**
 * Matching rows add up, in this order: «чёрно-белый, ярче» gives "grayscale(1) brightness(1.3)".
 */
const FILTERS: [RegExp, string][] = [
  [/ч[её]рно-бел|ч\/б|монохром/i, "grayscale(1)"],
  [/ретро|сепи|стар/i, "sepia(0.8)"],
  [/ярче|светл/i, "brightness(1.3)"],
  [/темн|ноч/i, "brightness(0.6)"],
  [/тепл|тёпл|закат/i, "sepia(0.4) saturate(1.8)"],
  [/размо|размы|фон|задн/i, "blur(6px)"],
  [/контраст|ч[её]тче/i, "contrast(1.4)"],
];

/**
 * The first matching row wins, so «северное сияние» is 150 although the last row knows «север».
 */
const HUES: [RegExp, number][] = [
  [/закат|рассвет|осен|красн/i, 15],
  [/лес|весн|зел[её]н|сияни/i, 150],
  [/мор[ея]|зим|син|север/i, 210],
];

/** A script in place of a model: filters that the prompt names, else a turn of the colours that follows from it. */
export async function alterPicture(source: Buffer, prompt: string): Promise<UploadedFile> {
  const image = await loadImage(source);
  // The 1 keeps small pictures at their size; 3200 × 2000 gets 0.5 and becomes 1600 × 1000.
  const scale = Math.min(1, MAX_EDGE / Math.max(image.width, image.height));
  const canvas = createCanvas(Math.ceil(image.width * scale), Math.ceil(image.height * scale));
  const context = canvas.getContext("2d");
  const named = FILTERS.filter(([words]) => words.test(prompt)).map(([, filter]) => filter);
  // The turn lies between 60 and 299 degrees. It has to be set before drawImage, as a filter
  // touches only what is drawn after it.
  context.filter = named.join(" ") || `hue-rotate(${60 + (seedOf(prompt) % 240)}deg) saturate(1.3)`;
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  return fileOf(canvas);
}

/** Ridges under a sun or a moon. The prompt chooses their colour and shape. */
export function paintCover(prompt: string): Promise<UploadedFile> {
  const { width, height } = COVER;
  const seed = seedOf(prompt);
  const hue = HUES.find(([words]) => words.test(prompt))?.[1] ?? seed % 360;
  const light = /ноч|т[её]мн/i.test(prompt) ? 0.5 : 1;
  const canvas = createCanvas(width, height);
  const context = canvas.getContext("2d");

  const sky = context.createLinearGradient(0, 0, 0, height * 0.7);
  sky.addColorStop(0, `hsl(${hue}, 55%, ${48 * light}%)`);
  sky.addColorStop(1, `hsl(${(hue + 40) % 360}, 70%, ${88 * light}%)`);
  context.fillStyle = sky;
  context.fillRect(0, 0, width, height);
  context.fillStyle = "#fff6dd";
  context.arc(width * (0.15 + (seed % 70) / 100), height * 0.3, 56, 0, Math.PI * 2);
  context.fill();

  // Back to front: each ridge sits 12% lower than the last and is 14 points darker, from 62 down
  // to 20 by day, and covers part of what is behind it.
  for (const ridge of [0, 1, 2, 3]) {
    context.beginPath();
    context.moveTo(0, height);
    for (let x = 0; x <= width; x += 8) {
      const wave = Math.sin(x / 170 + seed + ridge * 2) * 0.06 + Math.sin(x / 53 + seed * ridge) * 0.015;
      context.lineTo(x, height * (0.52 + ridge * 0.12 + wave));
    }
    context.lineTo(width, height);
    context.fillStyle = `hsl(${hue}, 32%, ${(62 - ridge * 14) * light}%)`;
    context.fill();
  }
  return fileOf(canvas);
}

function seedOf(prompt: string): number {
  return hash("sha256", prompt, "buffer").readUInt16BE();
}

async function fileOf(canvas: Canvas): Promise<UploadedFile> {
  return { name: "result.jpg", type: "image/jpeg", bytes: await canvas.encode("jpeg", 90) };
}
