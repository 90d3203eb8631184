/** Keeps the first of each pair of kind and id, in order. */
export function dedupeByKindAndId<Item extends { kind: string; id: string }>(items: readonly Item[]): Item[] {
  return items.filter(
    (item, index) => items.findIndex(({ kind, id }) => kind === item.kind && id === item.id) === index,
  );
}
