import assert from "node:assert/strict";
import { compareKeystrokes } from "./keystrokes.ts";
import type { Figure, Stage } from "./measurement.ts";
import { openWorkplace, scrollThroughHistory } from "./workplace.ts";

const MESSAGES = 80;

/** A keystroke in an ordinary chat with all its messages drawn, beside one in an empty chat. */
export async function measureTyping(stage: Stage): Promise<Figure> {
  await using workplace = await openWorkplace(stage, { chats: 50, histories: [MESSAGES, 0] });
  const [ordinary, empty] = await Promise.all([workplace.openAtChat(0), workplace.openAtChat(1)]);
  await scrollThroughHistory(ordinary, MESSAGES);
  assert.equal(await empty.locator(".messageRow").count(), 0);
  return await compareKeystrokes(ordinary, empty);
}
