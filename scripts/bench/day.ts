import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { generatedChat } from "../../platform/messenger/sample/generated.ts";
import type { Figure, Stage } from "./measurement.ts";
import { openWorkplace, visitChat, type Workplace } from "./workplace.ts";

const { marina, pavel } = PEOPLE;
/** More than the thread cache holds. */
const CHATS = 70;
const MORNING_SWITCHES = 150;
const DAY_SWITCHES = 900;
const EVENTS_A_SWITCH = 10;
const SWITCHES_A_CALL = 30;
/** Until the caches are written and the timers of the last chats have run out. */
const REST_MS = 8000;
const COUNTERS = { heap: "JSHeapUsedSize", nodes: "Nodes", listeners: "JSEventListeners" };

/** What the page holds on to after a day of calls and of switching chats among incoming messages, beside the same after a morning. */
export async function measureDay(stage: Stage): Promise<Figure> {
  const histories = Array.from({ length: CHATS + 1 }, () => 100);
  await using workplace = await openWorkplace(stage, { chats: CHATS + 1, histories });
  const page = await workplace.openAtChat(0);
  const session = await page.context().newCDPSession(page);
  await session.send("Performance.enable");
  let switches = 0;

  /** Always counted in chat 0, which gets none of the day's messages. */
  async function holdingsAfter(total: number): Promise<Map<string, number>> {
    for (; switches < total; switches++) {
      // The visit brings the last event.
      for (let event = 1; event < EVENTS_A_SWITCH; event++) {
        const chat = generatedChat(1 + ((switches * 7 + event * 13) % CHATS));
        workplace.server.post(marina.id, chat.id, `Сообщение **${switches}.${event}** за день`);
      }
      await visitChat(workplace, page, 1 + (switches % CHATS));
      if (switches % SWITCHES_A_CALL === 0) await takeCall(workplace, page);
    }
    await visitChat(workplace, page, 0);
    await sleep(REST_MS);
    // What the first collection frees in the script's heap, the second frees in the document.
    for (let pass = 0; pass < 2; pass++) await session.send("HeapProfiler.collectGarbage");
    const { metrics } = await session.send("Performance.getMetrics");
    return new Map(metrics.map(({ name, value }) => [name, value]));
  }

  const morning = await holdingsAfter(MORNING_SWITCHES);
  const evening = await holdingsAfter(DAY_SWITCHES);
  const figures = Object.entries(COUNTERS).map(([name, counter]) => {
    const [value, floor] = [evening.get(counter) ?? NaN, morning.get(counter) ?? NaN];
    return { name, value, floor, ratio: value / floor };
  });
  const { value, floor } = figures.reduce((worst, each) => (each.ratio <= worst.ratio ? worst : each));
  return { value, floor, note: figures.map(({ name, ratio }) => `${name} ${ratio.toFixed(2)}`).join(", ") };
}

/** Марина rings, and Павел hangs up once both pictures move. */
async function takeCall({ server }: Workplace, page: Page): Promise<void> {
  await server.calls.start(marina.id, pavel.id, "video");
  // All in the page, as when a chat is visited.
  await page.evaluate(async () => {
    const deadline = Date.now() + 60_000;
    async function until<Found>(find: () => Found): Promise<NonNullable<Found>> {
      for (;;) {
        const found = find();
        if (found) return found;
        if (Date.now() > deadline) throw new Error("The call did not go on");
        await new Promise(requestAnimationFrame);
      }
    }
    const button = (name: string) =>
      until(() => [...document.querySelectorAll("button")].find(({ textContent }) => textContent?.trim() === name));
    (await button("Принять")).click();
    await until(() => [...document.querySelectorAll("video")].filter((video) => video.currentTime > 0).length === 2);
    (await button("Выйти")).click();
    await until(() => !document.querySelector(".activeRoomSurface"));
  });
}
