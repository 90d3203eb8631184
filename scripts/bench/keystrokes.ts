import assert from "node:assert/strict";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright";
import { createWorkMeter } from "./mainThread.ts";
import { takeTurns, type Figure, type Sampler } from "./measurement.ts";

const PHRASE = "Принято, сделаю";
/** Far enough apart for each key to have a frame of its own. */
const KEY_PAUSE_MS = 35;
/** Long enough for the draft to be saved. */
const LINGER_MS = 350;

/** The main thread's work for one keystroke in each of two open chats. */
export async function compareKeystrokes(page: Page, floorPage: Page): Promise<Figure> {
  return takeTurns({ value: await typist(page), floor: await typist(floorPage) }, { warmUp: 3, counted: 11 });
}

async function typist(page: Page): Promise<Sampler> {
  const measure = await createWorkMeter(page);
  const session = await page.context().newCDPSession(page);
  const field = await page.locator(".composerRichInput").elementHandle();
  assert(field);
  await field.focus();

  // Playwright's own keyboard would insert Cyrillic letters without their key events.
  async function type(text: string) {
    for (const key of text) {
      await session.send("Input.dispatchKeyEvent", { type: "keyDown", key, text: key });
      await session.send("Input.dispatchKeyEvent", { type: "keyUp", key });
      await sleep(KEY_PAUSE_MS);
    }
  }

  return async () => {
    const { ms } = await measure(() => type(PHRASE), LINGER_MS);
    assert.equal(await field.textContent(), PHRASE);
    await page.keyboard.press("ControlOrMeta+A");
    await page.keyboard.press("Backspace");
    await page.waitForFunction((element) => element.textContent === "", field);
    return ms / PHRASE.length;
  };
}
