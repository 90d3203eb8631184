import assert from "node:assert/strict";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright";
import { createWorkMeter } from "./mainThread.ts";
import { takeTurns, type Figure, type Sampler, type Stage } from "./measurement.ts";
import { openWorkplace } from "./workplace.ts";

const LENGTH = 50_000;
const RUSSIAN = "Отделения получили новые карты, и завтра утром начнут выдавать их клиентам. ";
const ENGLISH = "The branches have received their new cards, and will hand them out tomorrow. ";
/** Far enough apart for each key to have a frame of its own. */
const KEY_PAUSE_MS = 80;
/** Long enough for the draft to be saved. */
const LINGER_MS = 350;

/** A keystroke at the end of one long pasted paragraph in Russian, beside the same in English. */
export async function measureLongPaste(stage: Stage): Promise<Figure> {
  await using workplace = await openWorkplace(stage, { chats: 50, histories: [20, 20] });
  const [russian, english] = await Promise.all([workplace.openAtChat(0), workplace.openAtChat(1)]);
  const typists = { value: await typist(russian, RUSSIAN, "готово"), floor: await typist(english, ENGLISH, "agreed") };
  return await takeTurns(typists, { warmUp: 2, counted: 7 });
}

async function typist(page: Page, sentence: string, word: string): Promise<Sampler> {
  const measure = await createWorkMeter(page);
  const session = await page.context().newCDPSession(page);
  const field = page.locator(".composerRichInput");
  let expected = "".padEnd(LENGTH, sentence);
  await field.focus();
  await field.evaluate((element, text) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData("text/plain", text);
    element.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  }, expected);

  async function type(text: string) {
    for (const key of text) {
      await session.send("Input.dispatchKeyEvent", { type: "keyDown", key, text: key });
      await session.send("Input.dispatchKeyEvent", { type: "keyUp", key });
      await sleep(KEY_PAUSE_MS);
    }
  }

  return async () => {
    const keys = ` ${word}`;
    const { ms } = await measure(() => type(keys), LINGER_MS);
    expected += keys;
    assert((await field.textContent()) === expected, "The field does not hold what was pasted and typed");
    return ms / keys.length;
  };
}
