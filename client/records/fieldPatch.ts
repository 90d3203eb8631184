/** A copy of `base` with these fields as `source` has them. A field that `source` lacks is removed. */
export function applyFieldPatch<Item extends object>(
  base: Item,
  source: Partial<NoInfer<Item>>,
  fields: Iterable<keyof NoInfer<Item>>,
): Item {
  const patched: Partial<Item> = { ...base };
  for (const field of fields) {
    if (field in source) patched[field] = source[field];
    else delete patched[field];
  }
  return patched as Item;
}

/** Carries what changed between two versions of a record over to a third copy, and leaves the rest of that alone. */
export function applyChangedFields<Item extends object>(
  target: Item,
  before: Item | null | undefined,
  after: Item | null | undefined,
): Item {
  if (!before || !after || before === after) return target;
  const changed = (Object.keys({ ...before, ...after }) as (keyof Item)[]).filter(
    (field) => before[field] !== after[field] && JSON.stringify(before[field]) !== JSON.stringify(after[field]),
  );
  return changed.length > 0 ? applyFieldPatch(target, after, changed) : target;
}
