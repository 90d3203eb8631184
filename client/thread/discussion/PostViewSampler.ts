export interface RowSample {
  readonly id: string;
  readonly height: number;
  /** Of the part inside the viewport. */
  readonly visibleHeight: number;
}

const VISIBLE_SHARE = 0.5;
const DWELL_MS = 1000;

/** A post is seen once half of it, or half a screen of it, has been in sight for a second without a break. */
export class PostViewSampler {
  #since = new Map<string, number>();
  readonly #recorded = new Set<string>();

  /** The posts that have become seen with this sample. */
  sample(now: number, active: boolean, viewportHeight: number, rows: readonly RowSample[]): string[] {
    const inSight = (active && viewportHeight > 0 ? rows : []).filter(
      ({ height, visibleHeight }) => height > 0 && visibleHeight >= Math.min(height, viewportHeight) * VISIBLE_SHARE,
    );
    this.#since = new Map(inSight.map(({ id }) => [id, this.#since.get(id) ?? now]));
    const seen = [...this.#since].flatMap(([id, since]) =>
      now - since >= DWELL_MS && !this.#recorded.has(id) ? id : [],
    );
    for (const id of seen) this.#recorded.add(id);
    return seen;
  }

  retry(ids: readonly string[]): void {
    for (const id of ids) this.#recorded.delete(id);
  }
}
