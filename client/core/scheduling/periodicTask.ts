import { MAX_TIMER_DELAY_MS } from "./abortableDelay.ts";
import { jitteredDelay } from "./backoff.ts";
import { runScheduled } from "./runScheduled.ts";

export interface PeriodicTask {
  /** Asks for a pass ahead of time. Triggers during a pass cause one more. */
  trigger(): void;
  stop(): void;
}

export interface PeriodicTaskOptions {
  immediate?: boolean;
  /** The least time between the end of a pass and a triggered one. */
  minimumTriggerMs?: number;
}

/**
 * The interval counts from the end of a pass. A fixed one is spread, one that is asked for is kept. With
 * `MAX_TIMER_DELAY_MS` the task runs only when triggered.
 */
export function startPeriodicTask(
  task: (signal: AbortSignal) => unknown,
  interval: number | (() => number),
  { immediate = true, minimumTriggerMs = 0 }: PeriodicTaskOptions = {},
): PeriodicTask {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let running: AbortController | null = null;
  let triggeredMeanwhile = false;
  let stopped = false;
  let endedAt = -Infinity;

  function arm(delay = typeof interval === "function" ? interval() : jitteredDelay(interval)) {
    clearTimeout(timer);
    if (!stopped) timer = setTimeout(() => void pass(), Math.min(delay, MAX_TIMER_DELAY_MS));
  }

  async function pass() {
    const { signal } = (running = new AbortController());
    await runScheduled(() => task(signal));
    running = null;
    endedAt = performance.now();
    if (triggeredMeanwhile) arm(minimumTriggerMs);
    else arm();
    triggeredMeanwhile = false;
  }

  if (immediate) void pass();
  else arm();

  return {
    trigger() {
      if (running) triggeredMeanwhile = true;
      else arm(Math.max(0, endedAt + minimumTriggerMs - performance.now()));
    },
    stop() {
      stopped = true;
      clearTimeout(timer);
      running?.abort();
    },
  };
}
