export type Compare<T> = (a: T, b: T) => number;

/** The server's times have one form, so their texts sort as the moments do. */
export function compareTimes(a: string, b: string): number {
  return a < b ? -1 : a > b ? 1 : 0;
}

/** The first position in a sorted list whose member does not come before `item`. */
export function placeOf<T>(sorted: readonly T[], item: T, compare: Compare<T>): number {
  let low = 0;
  let high = sorted.length;
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (compare(sorted[middle] as T, item) < 0) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** A copy of a sorted list without its member `before` and with `after` in its place; either may be missing. */
export function exchangeSorted<T>(
  sorted: readonly T[],
  before: T | undefined,
  after: T | undefined,
  compare: Compare<T>,
): readonly T[] {
  if (!before && !after) return sorted;
  const next = sorted.slice();
  if (before) next.splice(placeOf(next, before, compare), 1);
  if (after) next.splice(placeOf(next, after, compare), 0, after);
  return next;
}

/** `time`, or just after `other` when that is not earlier: this device's clock may be behind the server's. */
export function timeAfter(time: string, other: string | null | undefined): string {
  const limit = Date.parse(other ?? "");
  return limit >= Date.parse(time) ? new Date(limit + 1).toISOString() : time;
}
