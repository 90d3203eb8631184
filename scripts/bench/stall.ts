/*
 * Fills the thread cache by visiting every chat, then records a browser trace around each of a few
 * new messages and takes the longest main-thread task from it. The result is the median of those,
 * set beside a fixed budget instead of a measured floor. Each round also checks that the message
 * reached local storage, since a trace without the cache write would miss the work in question.
 */
import assert from "node:assert/strict";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { generatedChat } from "../../platform/messenger/sample/generated.ts";
import { median, type Figure, type Stage } from "./measurement.ts";
import { openWorkplace, visitChat } from "./workplace.ts";

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  /** The processor time that it took, in microseconds. */
  tdur?: number;
}

const CACHED_CHATS = 60;
const BUDGET_MS = 50;
/** Caches are written within it. */
const WATCH_MS = 6000;
const ROUNDS = 3;

/** The longest task of the main thread in the seconds after a message, with the thread cache full. */
export async function measureStall(stage: Stage): Promise<Figure> {
  const histories = Array.from({ length: CACHED_CHATS }, () => 80);
  await using workplace = await openWorkplace(stage, { chats: CACHED_CHATS, histories });
  const page = await workplace.openAtChat(0);
  // Counting down ends at chat 0, which is therefore the open one when the messages arrive in it.
  for (let chat = CACHED_CHATS - 1; chat >= 0; chat--) await visitChat(workplace, page, chat);
  await page.waitForFunction(
    (wanted) => Object.keys(localStorage).filter((key) => key.includes("thread-cache")).length === wanted,
    CACHED_CHATS,
    { polling: 500, timeout: 60_000 },
  );
  // Writes still under way from the visits finish here, outside the first trace.
  await sleep(WATCH_MS);

  const longest: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const body = `Новое сообщение номер ${round}`;
    await stage.browser.startTracing(page, { categories: ["blink.user_timing", "toplevel"] });
    // The mark is made on the page's main thread, and its process and thread ids later pick that
    // thread out of the trace.
    await page.evaluate(() => void performance.mark("watching"));
    workplace.server.post(PEOPLE.marina.id, generatedChat(0).id, body);
    await sleep(WATCH_MS);
    longest.push(longestTask(await stage.browser.stopTracing()));
    // The round's number makes each text new, so an earlier message cannot satisfy this check.
    assert((await storedText(page)).includes(body), "The cache was not written while the page was watched");
  }
  const millions = ((await storedText(page)).length / 1e6).toFixed(1);
  return { value: median(longest), floor: BUDGET_MS, note: `${millions} million characters are stored` };
}

function storedText(page: Page): Promise<string> {
  return page.evaluate(() => Object.values(localStorage).join());
}

function longestTask(trace: Buffer): number {
  const { traceEvents } = JSON.parse(String(trace)) as { traceEvents: TraceEvent[] };
  const mark = traceEvents.find(({ name }) => name === "watching");
  const tasks = traceEvents.filter(({ pid, tid }) => pid === mark?.pid && tid === mark.tid);
  // Microseconds become milliseconds, so a tdur of 65000 counts as 65. Events without one count as
  // zero, and if none has it the assertion fails.
  const longest = tasks.reduce((most, { tdur = 0 }) => Math.max(most, tdur / 1000), 0);
  assert(longest > 0, "The trace lacks thread times");
  return longest;
}
