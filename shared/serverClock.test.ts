import { expect, onTestFinished, test, vi } from "vitest";
import { hearServerTime, serverNow } from "./serverClock.ts";

const HOUR_MS = 3_600_000;

test.each([HOUR_MS, -HOUR_MS / 12])("a clock that is %i ms fast may sleep, and be put right", (fast) => {
  vi.useFakeTimers({ toFake: ["Date", "performance"] });
  onTestFinished(() => void vi.useRealTimers());
  const tell = () =>
    hearServerTime(new Response(null, { headers: { Date: new Date(Date.now() - fast).toUTCString() } }));
  const errorSeconds = (time: number) => Math.abs(Math.trunc((serverNow() - time) / 1000));

  tell();
  expect(errorSeconds(Date.now() - fast)).toBe(0);
  // The time goes on in its sleep, and `performance.now()` doesn't.
  vi.setSystemTime(Date.now() + 8 * HOUR_MS);
  expect(errorSeconds(Date.now() - fast)).toBe(0);
  tell();
  vi.setSystemTime(Date.now() - fast);
  expect(errorSeconds(Date.now())).toBe(0);
});
