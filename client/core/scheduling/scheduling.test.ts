import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { ApiRequestError } from "../requests/ApiRequestError.ts";
import { abortableDelay, MAX_TIMER_DELAY_MS } from "./abortableDelay.ts";
import { backoffWithJitter } from "./backoff.ts";
import { BatchedRefreshQueue } from "./BatchedRefreshQueue.ts";
import { KeyedDebounce } from "./KeyedDebounce.ts";
import { mapSettledWithLimit } from "./mapSettledWithLimit.ts";
import { startPeriodicTask } from "./periodicTask.ts";
import { createKeyedSerialQueue } from "./serialQueue.ts";
import { ThrottledRefresher } from "./ThrottledRefresher.ts";

let starts: string[];

beforeEach(() => {
  vi.useFakeTimers({ now: 0 });
  vi.spyOn(console, "debug").mockImplementation(() => {});
  starts = [];
});
afterEach(() => vi.useRealTimers());

const until = (time: number) => vi.advanceTimersByTimeAsync(time - Date.now());

/** Notes when it starts, takes its time and fails: no scheduler may mind that. */
const task = (name: string, ms: number) => async () => {
  starts.push(`${name}@${Date.now()}`);
  await abortableDelay(ms);
  throw new Error(name);
};

test("a debounce runs the latest task of a burst, and once more for a request made during the run", async () => {
  const debounce = new KeyedDebounce();
  for (const [time, name] of [
    [0, "a"],
    [300, "b"],
    [900, "c"],
    [1100, "d"],
    [2600, "cleared"],
  ] as const) {
    await until(time);
    debounce.request("list", task(name, 500));
  }
  debounce.clear();
  await until(10_000);
  expect(starts).toEqual(["c@1000", "d@2500"]);
});

test("a throttled refresh comes a second after its request and five after the last one ended", async () => {
  const refresher = new ThrottledRefresher(task("r", 1000));
  for (const time of [0, 500, 1500, 4000, 18_000, 19_500]) {
    await until(time);
    refresher.request();
  }
  refresher.dispose();
  await until(60_000);
  expect(starts).toEqual(["r@1000", "r@7000", "r@19000"]);
});

test("a triggered task runs at once the first time, then keeps its distance and merges triggers", async () => {
  const options = { immediate: false, minimumTriggerMs: 4000 };
  const periodic = startPeriodicTask(task("p", 1000), MAX_TIMER_DELAY_MS, options);
  for (const time of [0, 200, 300, 7000]) {
    await until(time);
    periodic.trigger();
  }
  await until(60_000);
  expect(starts).toEqual(["p@0", "p@5000", "p@10000"]);
});

test("a stopped task aborts its pass and never runs again", async () => {
  const signals: AbortSignal[] = [];
  const periodic = startPeriodicTask(
    (signal) => (signals.push(signal), abortableDelay(100)),
    () => 1000,
  );
  await until(1150);
  periodic.stop();
  periodic.trigger();
  await until(60_000);
  expect(signals.map(({ aborted }) => aborted)).toEqual([false, true]);
});

test("reconnection delays double up to a ceiling", () => {
  expect([0, 1, 3, 4, 5000].map((attempt) => backoffWithJitter(attempt, 0))).toEqual([800, 1600, 6400, 12_000, 12_000]);
});

test("tasks of one key take turns, also after a failure, while other keys go on", async () => {
  const queue = createKeyedSerialQueue();
  const runs = Promise.allSettled(["a", "a", "b", "a"].map((key) => queue.run(key, task(key, 100))));
  await until(1000);
  await runs;
  expect(starts).toEqual(["a@0", "b@0", "a@100", "a@200"]);
});

test("a limited map refills each free place and answers in the order of the items", async () => {
  const results = mapSettledWithLimit([300, 100, 50], 2, (ms) => task(String(ms), ms)());
  await until(1000);
  expect(starts).toEqual(["300@0", "100@0", "50@100"]);
  expect(await results).toMatchObject(["300", "100", "50"].map((message) => ({ reason: { message } })));
});

describe("a batched refresh", () => {
  function activeQueue(failures: unknown[] = [], due: string[] = []) {
    const queue = new BatchedRefreshQueue({
      now: Date.now,
      collectDue: () => due.splice(0),
      async run(ids) {
        starts.push(`${ids.length}@${Date.now()}`);
        await abortableDelay(100);
        if (failures.length > 0) throw failures.shift();
      },
    });
    queue.setActive(true);
    return queue;
  }
  const refusal = (status: number, retryAfterSeconds?: number) =>
    new ApiRequestError(status, "", "", { retryAfterSeconds });

  test("takes a hundred ids a second, due ones included, and running ones only when forced", async () => {
    const queue = activeQueue([], ["due", " "]);
    queue.enqueue(Array.from({ length: 150 }, (_, id) => `${id}`));
    await until(300);
    queue.enqueue(["0"]);
    queue.enqueue([" 1 "], true);
    await until(60_000);
    expect(starts).toEqual(["100@250", "52@1250"]);
  });

  test.each([
    [[refusal(429, 0)], [250, 1350]],
    [[refusal(429)], [250, 60_350]],
    [
      [new Error("offline"), refusal(500), refusal(503), refusal(503)],
      [250, 15_350, 45_450, 105_550, 165_650],
    ],
    [[refusal(403)], [250]],
  ])("cools down after failures: %#", async (failures, times) => {
    activeQueue(failures).enqueue(["a"]);
    await until(600_000);
    expect(starts).toEqual(times.map((time) => `1@${time}`));
  });

  test("carries nothing of a batch past a reset, and rests while inactive", async () => {
    const queue = activeQueue([refusal(429)]);
    queue.enqueue(["a", "b"]);
    await until(300);
    queue.reset();
    queue.enqueue(["c"]);
    await until(2000);
    queue.setActive(true);
    await until(600_000);
    expect(starts).toEqual(["2@250", "1@2250"]);
  });
});
