import { assertNoSessionRecovery, getSessionRecoveryGeneration } from "../recovery/sessionRecovery.ts";
import { getApiBaseUrl } from "../requests/apiBaseUrl.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { abortableDelay, REFRESH_CANCELLED } from "../scheduling/abortableDelay.ts";
import type { ReadOptions } from "./InFlightReads.ts";
import { type AbortableTask, SharedRun } from "./SharedRun.ts";

interface Lane {
  /** The run that has not started yet, which new callers join. */
  pending?: SharedRun;
  /** Settles when every run so far has. */
  tail?: Promise<unknown>;
  startedAt: number;
}

/**
 * For reads that are asked for because something has changed. A caller never joins a request that is already on
 * its way, whose answer may be older than the change: all who come meanwhile share the next one.
 */
export class RefreshLane {
  private readonly delayMs: number;
  private readonly lanes = new Map<string, Lane>();

  constructor(delayMs = 150) {
    this.delayMs = delayMs;
  }

  async run<Result>(key: string, task: AbortableTask<Result>, signal?: AbortSignal): Promise<Result> {
    signal?.throwIfAborted();
    const lane = this.lanes.get(key) ?? { startedAt: -Infinity };
    this.lanes.set(key, lane);
    if (!lane.pending || lane.pending.aborted) lane.pending = this.queue(key, lane, task);
    return lane.pending.join(signal, REFRESH_CANCELLED) as Promise<Result>;
  }

  private queue(key: string, lane: Lane, task: AbortableTask<unknown>): SharedRun {
    const previous = lane.tail;
    const run = new SharedRun(async (signal) => {
      if (previous) await previous;
      if (this.restOfDelay(lane) > 0) await abortableDelay(this.restOfDelay(lane), signal);
      signal.throwIfAborted();
      lane.pending = undefined;
      lane.startedAt = performance.now();
      return task(signal);
    });
    const tail = Promise.allSettled([previous, run.result]).then(() => {
      setTimeout(() => lane.tail === tail && this.lanes.delete(key), this.restOfDelay(lane));
    });
    lane.tail = tail;
    return run;
  }

  private restOfDelay(lane: Lane): number {
    return Math.max(0, lane.startedAt + this.delayMs - performance.now());
  }
}

const conversationsRefreshLane = new RefreshLane();

export function laneRequest<Reply>(path: string, options: ReadOptions): Promise<Reply> {
  const base = getApiBaseUrl();
  const generation = getSessionRecoveryGeneration();
  const key = JSON.stringify([base, generation, options.token, path, options.headers]);
  const read = async (signal: AbortSignal) => {
    assertNoSessionRecovery(generation);
    if (getApiBaseUrl() !== base) throw new Error("Server changed before refresh");
    return apiRequest<Reply>(path, { ...options, signal });
  };
  return conversationsRefreshLane.run(key, read, options.signal);
}
