import { ApiRequestError } from "../requests/ApiRequestError.ts";
import { rateLimitPauseMs } from "../requests/retryAfter.ts";
import { MAX_TIMER_DELAY_MS } from "./abortableDelay.ts";

export interface BatchedRefreshOperations {
  /** A monotonic clock, in milliseconds. */
  now(): number;
  /** The ids that are due by then anyway. They travel along. */
  collectDue(horizon: number): Iterable<string>;
  run(ids: string[], signal: AbortSignal, startedAt: number): Promise<unknown>;
}

const GATHER_MS = 250;
const SPACING_MS = 1000;
const MAX_BATCH_SIZE = 100;
const FIRST_COOLDOWN_MS = 15_000;
const LONGEST_COOLDOWN_MS = 60_000;

/** Refreshes ids in batches that never overlap, and keeps away from a server that fails or asks for a pause. */
export class BatchedRefreshQueue {
  private readonly operations: BatchedRefreshOperations;
  private readonly pending = new Set<string>();
  private running: { ids: string[]; abort: AbortController } | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private active = false;
  private lastStart = -Infinity;
  private cooldownUntil = 0;
  private failures = 0;

  constructor(operations: BatchedRefreshOperations) {
    this.operations = operations;
  }

  /** `force` also takes ids that are being refreshed right now, whose answer may already be out of date. */
  enqueue(ids: Iterable<string>, force = false): void {
    for (const id of usableIds(ids)) {
      if (force || !this.running?.ids.includes(id)) this.pending.add(id);
    }
    this.schedule();
  }

  /** Takes an id out of the line, and tells whether it was waiting there. */
  withdraw(id: string): boolean {
    const waited = this.pending.delete(id);
    if (this.pending.size === 0) this.cancelTimer();
    return waited;
  }

  setActive(active: boolean): void {
    this.active = active;
    if (active) this.schedule();
    else this.cancelTimer();
  }

  reset(): void {
    this.setActive(false);
    this.running?.abort.abort();
    this.running = null;
    this.pending.clear();
    this.lastStart = -Infinity;
    this.cooldownUntil = 0;
    this.failures = 0;
  }

  private get earliestStart(): number {
    return Math.max(this.lastStart + SPACING_MS, this.cooldownUntil);
  }

  private cancelTimer(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }

  private schedule(): void {
    if (!this.active || this.running || this.pending.size === 0) return;
    const delay = Math.max(GATHER_MS, this.earliestStart - this.operations.now());
    this.timer ??= setTimeout(() => void this.flush(), Math.min(delay, MAX_TIMER_DELAY_MS));
  }

  private async flush(): Promise<void> {
    this.cancelTimer();
    const now = this.operations.now();
    if (now < this.earliestStart || this.pending.size === 0) return this.schedule();

    for (const id of usableIds(this.operations.collectDue(now + SPACING_MS))) this.pending.add(id);
    const batch = { ids: [...this.pending].slice(0, MAX_BATCH_SIZE), abort: new AbortController() };
    for (const id of batch.ids) this.pending.delete(id);
    this.running = batch;
    this.lastStart = now;
    try {
      await this.operations.run(batch.ids, batch.abort.signal, now);
      if (this.running !== batch) return;
      this.failures = 0;
    } catch (error) {
      if (this.running !== batch) return;
      this.retryLater(batch.ids, error);
    }
    this.running = null;
    this.schedule();
  }

  private retryLater(ids: string[], error: unknown): void {
    const status = error instanceof ApiRequestError ? error.status : 0;
    const refusedForGood = status !== 0 && status !== 429 && status < 500;
    if (refusedForGood) return;
    const cooldown =
      status === 429
        ? rateLimitPauseMs(error)
        : Math.min(FIRST_COOLDOWN_MS * 2 ** this.failures++, LONGEST_COOLDOWN_MS);
    this.cooldownUntil = this.operations.now() + cooldown;
    for (const id of ids) this.pending.add(id);
  }
}

function usableIds(ids: Iterable<string>): string[] {
  return Array.from(ids, (id) => id.trim()).filter(Boolean);
}
