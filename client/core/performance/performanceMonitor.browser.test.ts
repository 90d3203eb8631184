import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createPerformanceMonitor, PERFORMANCE_SAMPLE_LIMIT } from "./performanceMonitor.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

test("a timing runs from its first mark to the next frame", () => {
  const monitor = createPerformanceMonitor();
  monitor.complete("never marked");
  for (let frames = 20; frames > 0; frames -= 1) {
    monitor.mark("open");
    vi.advanceTimersByTime((frames - 1) * 16);
    monitor.mark("open");
    monitor.complete("open");
    vi.advanceTimersToNextFrame();
  }
  expect(monitor.read().timings).toEqual({ open: { count: 20, p95: 19 * 16, p99: 20 * 16 } });
});

test("samples stay bounded, and a monitor that stops leaves its successor alone", () => {
  let taken = 0;
  const first = createPerformanceMonitor();
  const stopFirst = first.start(() => ({ taken: ++taken }));
  vi.advanceTimersByTime(PERFORMANCE_SAMPLE_LIMIT * 60_000);
  expect(first.read().samples[0]?.counters.taken).toBe(2);

  const stopSecond = createPerformanceMonitor().start(() => ({}));
  stopFirst();
  expect(velmoPerformance?.read().samples).toHaveLength(1);
  stopSecond();
  expect([globalThis.velmoPerformance, vi.getTimerCount()]).toEqual([undefined, 0]);
});
