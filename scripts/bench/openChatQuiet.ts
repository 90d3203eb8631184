import assert from "node:assert/strict";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright";
import { generatedChat } from "../../platform/messenger/sample/generated.ts";
import { createWorkMeter, stopWatchingNetwork } from "./mainThread.ts";
import { median, type Figure, type Sampler, type Stage, takeTurns } from "./measurement.ts";
import { CHATS, openClickableCopy } from "./openChat.ts";
import { chatRow, openWorkplace } from "./workplace.ts";

/** The pointer's own effects are over by then. */
const REST_MS = 300;
/** Until the answers about the chat have been taken in. */
const LINGER_MS = 600;

/**
 * All that the main thread does from a press on the row of a cached chat until the page is quiet again. The floor is the
 * same press in a copy that only draws.
 */
export async function measureOpenChatQuiet(stage: Stage): Promise<Figure> {
  await using workplace = await openWorkplace(stage, { chats: 50, histories: CHATS.map(() => 80) });
  const page = await workplace.openAtChat(0);
  const { copy } = await openClickableCopy(workplace, page);
  return await takeTurns({ value: await pressedRows(page), floor: await pressedRows(copy) }, { warmUp: 2, counted: 8 });
}

/** Opens each chat once. */
async function pressedRows(page: Page): Promise<Sampler> {
  await stopWatchingNetwork(page);
  const measure = await createWorkMeter(page);
  return async () => {
    const samples: number[] = [];
    for (const chat of CHATS) {
      const box = await chatRow(page, chat).boundingBox();
      assert(box);
      await page.mouse.move(box.x + box.width / 2, box.y + box.height / 2);
      await sleep(REST_MS);
      const { ms } = await measure(async () => {
        await page.mouse.down();
        await page.mouse.up();
      }, LINGER_MS);
      const title = await page.locator(".threadHeader h2").textContent();
      assert.equal(title, generatedChat(chat).title, "The chat did not open");
      samples.push(ms);
    }
    return median(samples);
  };
}
