import assert from "node:assert/strict";
import { compareKeystrokes } from "./keystrokes.ts";
import type { Figure, Stage } from "./measurement.ts";
import { openWorkplace, scrollThroughHistory } from "./workplace.ts";

const LONG = 5000;
const SHORT = 50;

/** A keystroke after scrolling through a very long chat, beside one after scrolling through a short chat. */
export async function measureTypingGrowth(stage: Stage): Promise<Figure> {
  await using workplace = await openWorkplace(stage, { chats: 50, histories: [LONG, SHORT] });
  const [long, short] = await Promise.all([workplace.openAtChat(0), workplace.openAtChat(1)]);
  await Promise.all([scrollThroughHistory(long, LONG), scrollThroughHistory(short, SHORT)]);
  const figure = await compareKeystrokes(long, short);
  assert.equal(await long.locator(".messageRow").count(), LONG, "The history did not stay loaded");
  return figure;
}
