import assert from "node:assert/strict";
import type { Page } from "playwright";
import { generatedChat } from "../../platform/messenger/sample/generated.ts";
import { createWorkMeter } from "./mainThread.ts";
import { takeTurns, type Figure, type Stage } from "./measurement.ts";
import { openWorkplace } from "./workplace.ts";

const SIZES = [5000, 100];
const STEP_PX = 240;
const STEPS = 10;
const LINGER_MS = 400;

/** The main thread's work for one step of scrolling through the middle of a gallery that is loaded whole. */
export async function measureSharedMedia(stage: Stage): Promise<Figure> {
  // So much talk since the last picture that the thread has drawn none of them.
  await using workplace = await openWorkplace(stage, { chats: 50, histories: [200, 200], pictures: SIZES });
  const drawn: number[] = [];

  async function prepare(chat: number): Promise<() => Promise<number>> {
    const page = await workplace.openAtChat(chat);
    await loadGallery(page, chat);
    const meter = await createWorkMeter(page);
    let direction = -1;
    return async () => {
      direction = -direction;
      const { ms } = await meter(() => scrollBy(page, direction * STEP_PX), LINGER_MS);
      drawn[chat] = await page.locator(".sharedMediaTile > img").count();
      return ms / STEPS;
    };
  }

  const figure = await takeTurns({ value: await prepare(0), floor: await prepare(1) }, { warmUp: 4, counted: 12 });
  assert(Math.min(...drawn) > 0, "A gallery drew no pictures");
  return { ...figure, note: `${SIZES.join(" pictures beside ")}; they draw ${drawn.join(" and ")} tiles` };
}

/** Ends at the top of a day near the middle, from where both galleries look the same. */
async function loadGallery(page: Page, chat: number): Promise<void> {
  const days = (SIZES[chat] ?? 0) / 10;
  await page.getByRole("button", { name: `Открыть данные: ${generatedChat(chat).title}` }).dispatchEvent("click");
  await page.getByRole("tab", { name: "Медиа" }).dispatchEvent("click");
  await page.waitForFunction(
    (lastDay) => {
      document.querySelector(".sharedLoadMore")?.scrollIntoView();
      return document.querySelector<HTMLInputElement>(".mediaTimeline > input")?.max === String(lastDay);
    },
    days - 1,
    { polling: 50, timeout: 120_000 },
  );
  await page.getByRole("slider", { name: "Перейти к дате" }).fill(String(days / 2 - 3));
}

function scrollBy(page: Page, step: number): Promise<void> {
  return page.evaluate(
    async ({ top, steps }) => {
      for (let done = 0; done < steps; done++) {
        document.querySelector(".detailsPaneBody")?.scrollBy({ top, behavior: "instant" });
        await new Promise(requestAnimationFrame);
        await new Promise(requestAnimationFrame);
      }
    },
    { top: step, steps: STEPS },
  );
}
