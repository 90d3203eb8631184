import { readFile } from "node:fs/promises";
import { parentPort, workerData } from "node:worker_threads";
import { createCanvas, loadImage } from "@napi-rs/canvas";

const QUALITY = 82;

const { path, side } = workerData as { path: string; side: number };
const picture = await loadImage(await readFile(path));
const scaled = (length: number) => Math.max(Math.round((length * side) / Math.max(picture.width, picture.height)), 1);
const canvas = createCanvas(scaled(picture.width), scaled(picture.height));
const context = canvas.getContext("2d");
context.imageSmoothingQuality = "high";
context.drawImage(picture, 0, 0, canvas.width, canvas.height);
parentPort?.postMessage(new Uint8Array(await canvas.encode("webp", QUALITY)), []);
