import { BatchedRefreshQueue } from "../../../core/scheduling/BatchedRefreshQueue.ts";
import type { PeerStatusBatch } from "../../../records/status.ts";
import { PeerStatusStore, type PeerStatusOutlets } from "./PeerStatusStore.ts";
import type { RevisionFloors } from "./revisionFloors.ts";

export interface PeerWatchOutlets extends Omit<PeerStatusOutlets, "refresh"> {
  /** Undefined for an answer that belongs to a login that has ended. */
  fetch(userIds: readonly string[], signal: AbortSignal): Promise<PeerStatusBatch | undefined>;
}

const LOOK_AHEAD_MS = 1000;

/** Asks the server only about the people on screen, so that the cost does not grow with the number of chats. */
export class PeerWatch {
  readonly store: PeerStatusStore;
  private readonly queue: BatchedRefreshQueue;
  /** How many views show each user. */
  private readonly watched = new Map<string, number>();
  /** Refreshes that wait until someone looks. */
  private readonly postponed = new Set<string>();

  constructor({ fetch, ...outlets }: PeerWatchOutlets) {
    this.store = new PeerStatusStore({
      ...outlets,
      refresh: (userIds, force) => this.refreshPeerStatuses(userIds, force),
    });
    this.queue = new BatchedRefreshQueue({
      now: () => performance.now(),
      collectDue: (horizon) => this.dueBy(horizon),
      run: async (userIds, signal, requestStart) => {
        const batch = await fetch(userIds, signal);
        if (batch && !signal.aborted) this.store.applyBatch(userIds, batch, requestStart);
      },
    });
  }

  /** Keeps this user's status fresh until the returned function is called. */
  watch(userId: string): () => void {
    this.watched.set(userId, (this.watched.get(userId) ?? 0) + 1);
    const wasPostponed = this.postponed.delete(userId);
    if (wasPostponed || this.store.isDue(userId, performance.now())) this.queue.enqueue([userId], wasPostponed);
    return () => this.unwatch(userId);
  }

  refreshDue(): void {
    this.queue.enqueue(this.dueBy(performance.now() + LOOK_AHEAD_MS));
  }

  setActive(active: boolean): void {
    this.queue.setActive(active);
  }

  reset(floors: RevisionFloors): void {
    this.queue.reset();
    this.postponed.clear();
    this.store.reset(floors);
  }

  private unwatch(userId: string): void {
    const views = (this.watched.get(userId) ?? 0) - 1;
    if (views > 0) return void this.watched.set(userId, views);
    this.watched.delete(userId);
    // Rows that fly past while scrolling must not stand in line before those where the list comes to rest.
    if (this.queue.withdraw(userId)) this.postponed.add(userId);
  }

  private refreshPeerStatuses(userIds: readonly string[], force: boolean): void {
    for (const userId of userIds) {
      if (this.watched.has(userId)) this.queue.enqueue([userId], force);
      else this.postponed.add(userId);
    }
  }

  private dueBy(horizon: number): string[] {
    return [...this.watched.keys()].filter((userId) => this.store.isDue(userId, horizon));
  }
}
