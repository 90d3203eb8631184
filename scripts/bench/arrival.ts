import assert from "node:assert/strict";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { generatedChat } from "../../platform/messenger/sample/generated.ts";
import { createWorkMeter } from "./mainThread.ts";
import { takeTurns, type Figure, type Sampler, type Stage } from "./measurement.ts";
import { openWorkplace, scrollThroughHistory } from "./workplace.ts";

/** Long enough for the message to be drawn and reported as read, and for the answer to that to be drawn too. */
const LINGER_MS = 400;
const PATIENCE_MS = 20_000;

/** A colleague's message into the open chat, with very many rows drawn and with few. */
export async function measureArrival(stage: Stage): Promise<Figure> {
  await using places = new AsyncDisposableStack();

  async function chatOf(length: number): Promise<Sampler> {
    const workplace = places.use(await openWorkplace(stage, { chats: 50, histories: [length] }));
    const page = await workplace.openAtChat(0);
    await scrollThroughHistory(page, length);
    const measure = await createWorkMeter(page);
    return async (round) => {
      const body = `Новое сообщение номер ${round}`;
      const { ms } = await measure(async () => {
        workplace.server.post(PEOPLE.marina.id, generatedChat(0).id, body);
        const deadline = Date.now() + PATIENCE_MS;
        do await sleep(100);
        while (!(await lastRowText(page)).includes(body) && Date.now() < deadline);
      }, LINGER_MS);
      assert((await lastRowText(page)).includes(body), "The message was not drawn");
      assert.equal(await page.locator(".messageRow").count(), length + round + 1, "The history did not stay drawn");
      return ms;
    };
  }

  return await takeTurns({ value: await chatOf(5000), floor: await chatOf(80) }, { warmUp: 8, counted: 21 });
}

/** Without a search through the rows, which would be counted as the page's work. */
function lastRowText(page: Page): Promise<string> {
  return page.evaluate(() => {
    const chapters = document.querySelector(".messageChapter")?.parentElement;
    return chapters?.lastElementChild?.lastElementChild?.lastElementChild?.textContent ?? "";
  });
}
