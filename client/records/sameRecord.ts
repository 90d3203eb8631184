/** Whether two JSON values say the same. A field set to undefined counts as missing; key order doesn't count. */
export function isSameRecord(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (typeof a !== "object" || typeof b !== "object" || !a || !b) return false;
  if (Array.isArray(a) !== Array.isArray(b)) return false;
  const [left, right] = [a, b] as [Record<string, unknown>, Record<string, unknown>];
  for (const name in left) if (!isSameRecord(left[name], right[name])) return false;
  for (const name in right) if (left[name] === undefined && right[name] !== undefined) return false;
  return true;
}

/** Views compare by identity, so a copy that brings nothing new must not replace the held record. */
export function keepIfSame<T>(held: T | undefined, next: T): T {
  return held !== undefined && isSameRecord(held, next) ? held : next;
}

export function keepListIfSame<T>(held: readonly T[], next: readonly T[]): readonly T[] {
  return held.length === next.length && next.every((item, index) => item === held[index]) ? held : next;
}
