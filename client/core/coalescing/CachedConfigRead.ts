/*
 * Keeps the latest configuration value for a single key and lets overlapping reads share one
 * request. A read tries the cached value, then a remembered failure, then the running flight, and
 * starts a task only when none of these serves. Changing the key drops all three and aborts the
 * flight.
 */
import { type AbortableTask, SharedRun } from "./SharedRun.ts";

const VALUE_LIFETIME_MS = 60_000;
const FAILURE_LIFETIME_MS = 5000;

/** Holds one value for one key, and for a moment also a failure, so that a server in trouble is not hammered. */
export class CachedConfigRead<Value> {
  private key = "";
  private cached: { value: Value; until: number } | null = null;
  private failure: { error: unknown; until: number } | null = null;
  private flight: SharedRun<Value> | null = null;

  /** `retry` skips a remembered failure. */
  async read(key: string, task: AbortableTask<Value>, signal?: AbortSignal, retry = false): Promise<Value> {
    signal?.throwIfAborted();
    if (key !== this.key) this.clear();
    this.key = key;
    if (this.cached && Date.now() < this.cached.until) return this.cached.value;
    if (retry) this.failure = null;
    if (this.failure && Date.now() < this.failure.until) throw this.failure.error;
    if (!this.flight || this.flight.aborted) this.flight = this.start(task);
    return this.flight.join(signal, "Configuration read cancelled");
  }

  clear(): void {
    this.flight?.abort();
    this.key = "";
    this.cached = this.failure = this.flight = null;
  }

  private start(task: AbortableTask<Value>): SharedRun<Value> {
    const startedAt = Date.now();
    return new SharedRun(async (signal) => {
      try {
        const value = await task(signal);
        // A task may finish despite the abort; without this check its value would be cached under
        // the key that replaced its own.
        signal.throwIfAborted();
        this.cached = { value, until: Date.now() + VALUE_LIFETIME_MS };
        this.failure = null;
        return value;
      } catch (error) {
        // Counted from the start: a read failing after 2000 ms is remembered for 3000 more, one
        // failing after 5000 not at all.
        if (!signal.aborted) this.failure = { error, until: startedAt + FAILURE_LIFETIME_MS };
        throw error;
      } finally {
        // After an abort the field may already hold a newer flight.
        if (!signal.aborted) this.flight = null;
      }
    });
  }
}
