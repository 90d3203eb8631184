import assert from "node:assert/strict";
import { setTimeout as sleep } from "node:timers/promises";
import { generatedChat } from "../../platform/messenger/sample/generated.ts";
import { createWorkMeter, stopWatchingNetwork } from "./mainThread.ts";
import { median, type Figure, type Stage } from "./measurement.ts";
import { chatRow, openWorkplace } from "./workplace.ts";

const BUDGET_MS = 30;
const CHATS = [1, 2, 3, 0];
const ROUNDS = 8;
/** The pointer's own effects are over by then. */
const REST_MS = 300;
/** Until the answers about the chat have been taken in. */
const LINGER_MS = 600;

/** All that the main thread does from a press on the row of a cached chat until the page is quiet again. */
export async function measureOpenChatQuiet(stage: Stage): Promise<Figure> {
  await using workplace = await openWorkplace(stage, { chats: 50, histories: CHATS.map(() => 80) });
  const page = await workplace.openAtChat(0);
  await stopWatchingNetwork(page);
  const measure = await createWorkMeter(page);
  const samples: number[] = [];
  for (let round = -2; round < ROUNDS; round++) {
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
      if (round >= 0) samples.push(ms);
    }
  }
  return { value: median(samples), floor: BUDGET_MS };
}
