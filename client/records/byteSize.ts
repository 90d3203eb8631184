const encoder = new TextEncoder();
const measured = new WeakMap<object, number>();

/** The UTF-8 length of the value as JSON. Records are never changed in place, so each is measured once. */
export function jsonByteSize(value: unknown): number {
  if (typeof value !== "object" || value === null) return measure(value);
  const size = measured.get(value) ?? measure(value);
  measured.set(value, size);
  return size;
}

/** As many neighbours of the item at `index` as fit, evenly from both sides. The list itself when all of it fits. */
export function boundedSliceAround<Item>(items: Item[], index: number, maxCount: number, maxBytes: number): Item[] {
  if (items.length === 0) return items;
  const centre = Math.min(Math.max(index, 0), items.length - 1);
  let [first, last] = [centre, centre];
  let bytes = jsonByteSize(items[centre]);
  while (last - first + 1 < Math.min(maxCount, items.length)) {
    const goesEarlier = first > 0 && (last === items.length - 1 || centre - first <= last - centre);
    bytes += jsonByteSize(items[goesEarlier ? first - 1 : last + 1]);
    if (bytes > maxBytes) break;
    if (goesEarlier) first -= 1;
    else last += 1;
  }
  return last - first + 1 === items.length ? items : items.slice(first, last + 1);
}

function measure(value: unknown): number {
  return encoder.encode(JSON.stringify(value)).length;
}
