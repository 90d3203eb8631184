import { setTimeout as sleep } from "node:timers/promises";
import { type Callee, openBareCallee, openMessengerCallee, waitForBothPictures } from "./calling.ts";
import { createWorkMeter } from "./mainThread.ts";
import { type Figure, median, type Stage } from "./measurement.ts";

/** The controls have faded by then, and the reads that follow an answer are over. */
const SETTLING_MS = 10_000;
const SPAN_MS = 10_000;
const SPANS = 5;

/** The main thread's work for ten seconds of a video call, beside a bare page. Both calls run at the same time. */
export async function measureCallLoad(stage: Stage): Promise<Figure> {
  await using messenger = await openMessengerCallee(stage);
  await using bare = await openBareCallee(stage);
  for (const callee of [messenger, bare]) await callee.answer();
  await sleep(SETTLING_MS);
  const [value, floor] = await Promise.all([loadOf(messenger), loadOf(bare)]);
  return { value, floor };
}

async function loadOf({ page }: Callee): Promise<number> {
  await waitForBothPictures(page);
  const measure = await createWorkMeter(page);
  const spans: number[] = [];
  while (spans.length < SPANS) spans.push((await measure(() => {}, SPAN_MS)).ms);
  await waitForBothPictures(page);
  return median(spans);
}
