import assert from "node:assert/strict";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright";
import { generatedChat } from "../../platform/messenger/sample/generated.ts";
import { median, takeTurns, type Figure, type Stage } from "./measurement.ts";
import { chatRow, openChat, openWorkplace, scrollThroughHistory, type Workplace } from "./workplace.ts";

interface TraceEvent {
  name: string;
  /** The processor time of the thread so far, in microseconds. */
  tts?: number;
}

interface FirstFrame {
  /** The history as the first frame after the click has it. */
  html: string;
  distanceToEnd: number;
}

/** The HTML inside each element that differs from one chat to the next. */
type FinishedChat = Record<".threadHeader" | ".threadBody", string>;

/** Writes a chat's messages, in place of the generated texts. */
type FillChat = (server: Workplace["server"], chatId: string, length: number) => Promise<void>;

const MESSAGES = 80;
/** By their place in the list. */
export const CHATS = [0, 1, 2, 3];
const HISTORY_REQUEST = "GET /v1/conversations/:id/messages";
const REST_MS = 60;

/**
 * The main thread's time from a click on a row to the end of the first frame, which must show the finished chat. The
 * floor is the same click in a copy that only draws.
 */
export async function measureOpenChat(stage: Stage, fill?: FillChat): Promise<Figure> {
  await using workplace = await openWorkplace(stage, { chats: 50, histories: CHATS.map(() => (fill ? 0 : MESSAGES)) });
  for (const chat of CHATS) await fill?.(workplace.server, generatedChat(chat).id, MESSAGES);
  const page = await workplace.openAtChat(0);
  const { copy: floorPage, finished } = await openClickableCopy(workplace, page);
  const rows = await page.locator(".messageRow").count();

  /** Opens each chat once. */
  async function sample(side: Page): Promise<number> {
    await stage.browser.startTracing(side, { categories: ["blink.user_timing"] });
    for (const chat of CHATS) {
      // No answer of the server arrives before the chat shows, so it comes out of the cache.
      const held = workplace.server.faults.hold(HISTORY_REQUEST);
      const frame = await clickRow(side, chat);
      held.remove();
      assert(
        beforeLoading(frame.html) === finished[chat]?.[".threadBody"],
        "The first frame did not show the finished chat",
      );
      assert(frame.distanceToEnd < 1, "The chat did not open at its end");
      await sleep(REST_MS);
    }
    return median(clickTimes(await stage.browser.stopTracing()));
  }

  const figure = await takeTurns(
    { value: () => sample(page), floor: () => sample(floorPage) },
    { warmUp: 3, counted: 11 },
  );

  workplace.server.faults.hold(HISTORY_REQUEST);
  await openChat(page, 0);
  await scrollThroughHistory(page, MESSAGES);
  workplace.server.faults.clear();
  return { ...figure, note: `both draw the last ${rows} of the ${MESSAGES} messages, which fill the window` };
}

/** The page without its script: a click on a chat's row puts in the HTML that its header and history end up as. */
export async function openClickableCopy(workplace: Workplace, page: Page) {
  const finished: FinishedChat[] = [];
  for (const chat of CHATS) {
    await openChat(page, chat);
    await sleep(5 * REST_MS);
    const [header, body] = [page.locator(".threadHeader"), page.locator(".threadBody")];
    finished.push({ ".threadHeader": await header.innerHTML(), ".threadBody": beforeLoading(await body.innerHTML()) });
  }
  const copy = await workplace.openCopy(page);
  for (const chat of CHATS) {
    await chatRow(copy, chat).evaluate((row, parts) => {
      row.addEventListener("click", () => {
        document.querySelector(".chatRow[aria-current]")?.removeAttribute("aria-current");
        row.setAttribute("aria-current", "true");
        for (const [selector, html] of Object.entries(parts))
          Object.assign(document.querySelector(selector) ?? {}, { innerHTML: html });
        document.querySelector(".threadBody")?.scrollTo({ top: 1e9 });
      });
    }, finished[chat] ?? {});
  }
  return { copy, finished };
}

/** Pictures note that they have loaded, for which the first frame does not wait. */
function beforeLoading(html: string): string {
  return html.replaceAll(' data-loaded=""', "");
}

async function clickRow(page: Page, chat: number): Promise<FirstFrame> {
  const box = await chatRow(page, chat).boundingBox();
  assert(box);
  await page.mouse.move(box.x + box.width / 2, box.y + box.height / 2);
  await page.mouse.down();
  const watch = await page.evaluateHandle(watchNextClick);
  await sleep(REST_MS);
  await page.mouse.up();
  // Asking at once would add the question to the time that is being taken.
  await sleep(REST_MS);
  return watch.evaluate(({ painted }) => painted);
}

function clickTimes(trace: Buffer): number[] {
  const { traceEvents } = JSON.parse(String(trace)) as { traceEvents: TraceEvent[] };
  const timesOf = (mark: string) =>
    traceEvents.flatMap(({ name, tts = NaN }) => (name === mark ? tts / 1000 : [])).sort((a, b) => a - b);
  const painted = timesOf("painted");
  const times = timesOf("clicked").map((clicked, index) => (painted[index] ?? NaN) - clicked);
  assert(times.length === CHATS.length && times.every((ms) => ms > 0), "The trace lacks thread times");
  return times;
}

/** Runs in the page. */
function watchNextClick(): { painted: Promise<FirstFrame> } {
  const { promise, resolve } = Promise.withResolvers<FirstFrame>();
  function afterFrame() {
    performance.mark("painted");
    const body = document.querySelector('.threadBody[aria-busy="false"]');
    const distanceToEnd = body ? body.scrollHeight - body.clientHeight - body.scrollTop : NaN;
    resolve({ html: body?.innerHTML ?? "", distanceToEnd });
  }
  function onClick() {
    performance.mark("clicked");
    requestAnimationFrame(() => void scheduler.postTask(afterFrame, { priority: "user-blocking" }));
  }
  addEventListener("click", onClick, { capture: true, once: true });
  return { painted: promise };
}
