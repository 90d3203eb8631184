import { runScheduled } from "./runScheduled.ts";

interface Lane {
  task: () => unknown;
  /** A request has come since the last run began. */
  dirty: boolean;
  timer?: ReturnType<typeof setTimeout>;
}

/** Runs the latest task of a key a fixed time after the first request of a burst. Runs of one key never overlap. */
export class KeyedDebounce {
  private readonly delayMs: number;
  private readonly lanes = new Map<string, Lane>();

  constructor(delayMs = 1000) {
    this.delayMs = delayMs;
  }

  request(key: string, task: () => unknown): void {
    const waiting = this.lanes.get(key);
    if (waiting) {
      waiting.task = task;
      waiting.dirty = true;
      return;
    }
    const lane = { task, dirty: true };
    this.lanes.set(key, lane);
    this.arm(key, lane);
  }

  /** A running task finishes, but is not repeated. */
  clear(): void {
    for (const lane of this.lanes.values()) clearTimeout(lane.timer);
    this.lanes.clear();
  }

  private arm(key: string, lane: Lane): void {
    lane.timer = setTimeout(async () => {
      lane.dirty = false;
      await runScheduled(lane.task);
      if (this.lanes.get(key) !== lane) return;
      if (lane.dirty) this.arm(key, lane);
      else this.lanes.delete(key);
    }, this.delayMs);
  }
}
