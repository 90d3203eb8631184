// Stands where the input program does, and notes when a button went down: `node inputRecorder.ts FILE`.
import { appendFileSync } from "node:fs";
import { createInterface } from "node:readline";
import { wallClock } from "../../platform/electron/testing/wallClock.ts";

const [, , file = ""] = process.argv;
const display = { id: "1", x: 0, y: 0, width: 1920, height: 1080 };

for await (const line of createInterface(process.stdin)) {
  const { id, event } = JSON.parse(line);
  if (event?.type === "button" && event.down) appendFileSync(file, `${wallClock()}\n`);
  process.stdout.write(`${JSON.stringify({ id, ok: true, version: 2, displays: [display], permission: true })}\n`);
}
