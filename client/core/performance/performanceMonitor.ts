import { COMPOSER_INPUT_CLASS } from "../../../shared/desktop/bridge.ts";

type Counters = Record<string, number>;

export interface PerformanceReport {
  samples: { at: number; counters: Counters }[];
  /** In milliseconds. */
  timings: Record<string, { count: number; p95: number; p99: number }>;
}

export interface PerformanceMonitor {
  read(): PerformanceReport;
  /** Starts a timing, unless one of this name is running. */
  mark(name: string): void;
  /** Ends it at the next frame. */
  complete(name: string): void;
  /** Samples the counters and watches typing and long tasks until the returned function is called. */
  start(counters: () => Counters): () => void;
}

declare global {
  /** For the developer console, while a monitor runs. */
  var velmoPerformance: { sample(): PerformanceReport; read(): PerformanceReport } | undefined;
}

export const PERFORMANCE_SAMPLE_LIMIT = 600;

const SAMPLE_INTERVAL_MS = 60_000;

/** An aid for developers, made only in builds with `PERFORMANCE_MONITOR_ENABLED`. Its memory is bounded. */
export function createPerformanceMonitor(): PerformanceMonitor {
  const samples: PerformanceReport["samples"] = [];
  const timings = new Map<string, number[]>();
  const marks = new Map<string, number>();
  const pendingFrames = new Set<number>();

  function record(name: string, duration: number) {
    timings.set(name, appendBounded(timings.get(name) ?? [], duration));
  }

  function recordAtNextFrame(name: string, since: number) {
    if (pendingFrames.size >= PERFORMANCE_SAMPLE_LIMIT) return;
    const frame = requestAnimationFrame(() => {
      pendingFrames.delete(frame);
      record(name, performance.now() - since);
    });
    pendingFrames.add(frame);
  }

  function timeTyping({ target }: Event) {
    const inComposer = target instanceof Element && target.closest(`.${COMPOSER_INPUT_CLASS}`);
    if (inComposer) recordAtNextFrame("input-to-frame", performance.now());
  }

  function read(): PerformanceReport {
    const summaries = [...timings].map(([name, durations]) => [name, summarise(durations)] as const);
    return { samples: [...samples], timings: Object.fromEntries(summaries) };
  }

  function start(counters: () => Counters) {
    function sample() {
      appendBounded(samples, { at: Date.now(), counters: { ...counters(), ...heapCounter() } });
      return read();
    }
    const longTasks = new PerformanceObserver((list) => {
      for (const task of list.getEntries()) record("long-task", task.duration);
    });
    if (PerformanceObserver.supportedEntryTypes.includes("longtask")) longTasks.observe({ type: "longtask" });
    document.addEventListener("input", timeTyping, true);
    const sampling = setInterval(sample, SAMPLE_INTERVAL_MS);
    const published = (globalThis.velmoPerformance = { sample, read });
    sample();

    return () => {
      clearInterval(sampling);
      longTasks.disconnect();
      document.removeEventListener("input", timeTyping, true);
      for (const frame of pendingFrames) cancelAnimationFrame(frame);
      pendingFrames.clear();
      marks.clear();
      if (globalThis.velmoPerformance === published) delete globalThis.velmoPerformance;
    };
  }

  return {
    read,
    start,
    mark(name) {
      if (!marks.has(name)) marks.set(name, performance.now());
    },
    complete(name) {
      const since = marks.get(name);
      marks.delete(name);
      if (since !== undefined) recordAtNextFrame(name, since);
    },
  };
}

function appendBounded<Item>(history: Item[], item: Item): Item[] {
  if (history.push(item) > PERFORMANCE_SAMPLE_LIMIT) history.shift();
  return history;
}

function summarise(durations: readonly number[]) {
  const sorted = durations.toSorted((a, b) => a - b);
  const percentile = (percent: number) => sorted[Math.ceil((sorted.length * percent) / 100) - 1] ?? 0;
  return { count: sorted.length, p95: percentile(95), p99: percentile(99) };
}

/** Only Chromium tells the size of the script heap. */
function heapCounter(): Counters {
  const { memory } = performance as { memory?: { usedJSHeapSize: number } };
  return memory ? { jsHeapBytes: memory.usedJSHeapSize } : {};
}
