/**
 * For a save that writes a whole record: what others have saved since the form has read it, to be written along. Null
 * when it touches what was typed here: the form then reads the record again, and its `RivalEdit` asks first.
 */
export function savedMeanwhile<Fields extends object>(
  shown: Fields,
  typed: Partial<Fields>,
  stored: Fields,
): Partial<Fields> | null {
  const names = Object.keys(stored) as (keyof Fields)[];
  const changed = names.filter((name) => !isSameSaved(shown[name], stored[name]));
  if (changed.some((name) => name in typed && !isSameSaved(typed[name], stored[name]))) return null;
  return Object.fromEntries(changed.map((name) => [name, stored[name]])) as Partial<Fields>;
}

/** A server trims texts, and gives the members of a list in any order. */
export function isSameSaved(one: unknown, other: unknown): boolean {
  const comparable = (value: unknown) =>
    typeof value === "string" ? value.trim() : Array.isArray(value) ? value.toSorted() : value;
  return JSON.stringify(comparable(one)) === JSON.stringify(comparable(other));
}
