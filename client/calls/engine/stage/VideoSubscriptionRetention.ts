const RETENTION_MS = 2000;

/** Keeps a camera subscribed for a moment after its tile has gone, so that paging back needs no new subscription. */
export class VideoSubscriptionRetention {
  readonly #releaseTimes = new Map<string, number>();

  /** The identities to stay subscribed to, sorted. Whoever is not `present` has left the call. */
  update(wanted: readonly string[], now: number, present?: ReadonlySet<string>): string[] {
    for (const identity of wanted) this.#releaseTimes.set(identity, Infinity);
    for (const [identity, releaseTime] of this.#releaseTimes) {
      if (releaseTime <= now || (present && !present.has(identity))) this.#releaseTimes.delete(identity);
      else if (releaseTime === Infinity && !wanted.includes(identity))
        this.#releaseTimes.set(identity, now + RETENTION_MS);
    }
    return [...this.#releaseTimes.keys()].sort();
  }

  /** Infinite when no release is due. */
  nextReleaseDelay(now: number): number {
    return Math.max(0, Math.min(...this.#releaseTimes.values()) - now);
  }
}
