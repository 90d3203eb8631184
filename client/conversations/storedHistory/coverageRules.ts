/** A message's place in its chat. */
export type OrderKey = readonly [createdAt: string, id: string];

/** An order key, and then 0 for the place just before that message or 1 for the one just after it. */
export type Bound = readonly [createdAt: string, id: string, side: 0 | 1];

/** From one place to another; without `lower` from the start of the chat, without `upper` to whatever may follow. */
export interface Span<Place> {
  readonly lower?: Place;
  readonly upper?: Place;
}

/** A page of the server's, which told at `revision` of every message that there was. */
export interface PageExtent extends Span<Bound> {
  readonly revision: number;
}

type AnyPlace = readonly (string | number)[];

export function messageOrderKey({ created_at, id }: { created_at: string; id: string }): OrderKey {
  return [created_at, id];
}

export function compareOrderKeys(a: AnyPlace, b: AnyPlace): number {
  for (const [index, part] of a.entries()) {
    const other = b[index];
    if (other === undefined) return 0;
    if (part !== other) return part < other ? -1 : 1;
  }
  return 0;
}

/** Sorted and apart, as they are kept: stretches that touch are one. */
export function mergeRanges(held: readonly Span<OrderKey>[], added: Span<OrderKey>): Span<OrderKey>[] {
  const apart = held.filter((range) => endsBefore(range, added) || endsBefore(added, range));
  const joined = held.filter((range) => !apart.includes(range)).reduce(spanOfBoth, added);
  return [...apart, joined].sort((a, b) => (endsBefore(a, b) ? -1 : 1));
}

export function rangeAround(ranges: readonly Span<OrderKey>[], key: OrderKey): Span<OrderKey> | undefined {
  return ranges.find(
    ({ lower, upper }) =>
      (!lower || compareOrderKeys(lower, key) <= 0) && (!upper || compareOrderKeys(key, upper) <= 0),
  );
}

/** The new page speaks for its stretch; what older ones told beyond it stays theirs. */
export function insertExtent(held: readonly PageExtent[], added: PageExtent): PageExtent[] {
  const remains = held.flatMap((extent) => {
    if (!rangesOverlap(extent, added)) return [extent];
    const pieces: PageExtent[] = [];
    if (added.lower && isLowerBefore(extent.lower, added.lower)) pieces.push({ ...extent, upper: added.lower });
    if (added.upper && (!extent.upper || compareOrderKeys(added.upper, extent.upper) < 0))
      pieces.push({ ...extent, lower: added.upper });
    return pieces;
  });
  return [...remains, added];
}

/** Stretches that only touch do not overlap. */
export function rangesOverlap(a: Span<Bound>, b: Span<Bound>): boolean {
  return isLowerBefore(a.lower, b.upper) && isLowerBefore(b.lower, a.upper);
}

/** Whether a page read after `revision` would have had the message, so that it is gone if it is not here. */
export function isToldSince(pages: readonly PageExtent[], [createdAt, id]: OrderKey, revision: number): boolean {
  const place: Span<Bound> = { lower: [createdAt, id, 0], upper: [createdAt, id, 1] };
  return pages.some((extent) => extent.revision > revision && rangesOverlap(extent, place));
}

function isLowerBefore(lower: Bound | undefined, other: Bound | undefined): boolean {
  return !lower || !other || compareOrderKeys(lower, other) < 0;
}

function endsBefore(a: Span<OrderKey>, b: Span<OrderKey>): boolean {
  return Boolean(a.upper && b.lower && compareOrderKeys(a.upper, b.lower) < 0);
}

function spanOfBoth(a: Span<OrderKey>, b: Span<OrderKey>): Span<OrderKey> {
  const lower = a.lower && b.lower && (compareOrderKeys(a.lower, b.lower) < 0 ? a.lower : b.lower);
  const upper = a.upper && b.upper && (compareOrderKeys(a.upper, b.upper) > 0 ? a.upper : b.upper);
  return { ...(lower && { lower }), ...(upper && { upper }) };
}
