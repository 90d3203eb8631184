export interface Pause {
  readonly pending: boolean;
  /** Replaces what was waiting. */
  start(delayMs: number, run: () => void): void;
  cancel(): void;
}

/** Runs what was asked for last once nothing more has been for a while. Most calls, such as those of keys, set no timer. */
export function createPause(): Pause {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let task = () => {};
  let due = 0;

  function arm(delayMs: number) {
    clearTimeout(timer);
    timer = setTimeout(end, delayMs);
  }

  function end() {
    timer = undefined;
    const rest = due - performance.now();
    if (rest >= 1) arm(rest);
    else task();
  }

  return {
    get pending() {
      return timer !== undefined;
    },
    start(delayMs, run) {
      const next = performance.now() + delayMs;
      const isCovered = timer !== undefined && next >= due;
      task = run;
      due = next;
      if (!isCovered) arm(delayMs);
    },
    cancel() {
      clearTimeout(timer);
      timer = undefined;
    },
  };
}
