import assert from "node:assert/strict";
import { setTimeout as sleep } from "node:timers/promises";
import { createWorkMeter } from "./mainThread.ts";
import { takeTurns, type Figure, type Sampler, type Stage } from "./measurement.ts";
import { openWorkplace, type Workplace } from "./workplace.ts";

/** In enough names and last messages for each of its beginnings to fill the page in both lists. */
const QUERY = "отделение";
const FULL_PAGE = 50;
/** Far enough apart for each key to have a frame of its own. */
const KEY_PAUSE_MS = 60;
/** Long enough for the server's answers to be drawn. */
const LINGER_MS = 600;

/** A keystroke in the sidebar's search, from the first letter on, in a long list and in a short one. */
export async function measureSearch(stage: Stage): Promise<Figure> {
  await using places = new AsyncDisposableStack();
  const listOf = async (chats: number) => searcher(places.use(await openWorkplace(stage, { chats, histories: [80] })));
  return await takeTurns({ value: await listOf(5000), floor: await listOf(400) }, { warmUp: 3, counted: 11 });
}

async function searcher(workplace: Workplace): Promise<Sampler> {
  const page = await workplace.openAtChat(0);
  const measure = await createWorkMeter(page);
  const session = await page.context().newCDPSession(page);
  await page.locator(".sidebar .searchField > input").focus();
  const shownResults = () =>
    page.evaluate(() => document.querySelectorAll(".searchResults > :first-child .listRow").length);

  return async () => {
    const { ms } = await measure(async () => {
      for (const key of QUERY) {
        await session.send("Input.dispatchKeyEvent", { type: "keyDown", key, text: key });
        await session.send("Input.dispatchKeyEvent", { type: "keyUp", key });
        await sleep(KEY_PAUSE_MS);
      }
    }, LINGER_MS);
    assert.equal(await shownResults(), FULL_PAGE);
    await page.keyboard.press("Escape");
    await page.waitForFunction(() => document.querySelector(".chatList"));
    return ms / QUERY.length;
  };
}
