const KILOBYTE = 1024;
const MEGABYTE = 1024 * 1024;

/** Takes the item out and puts it in at `index`, or as near to it as the list allows. */
export function movedTo<Item>(items: readonly Item[], item: Item, index: number): Item[] {
  return items.filter((other) => other !== item).toSpliced(Math.max(index, 0), 0, item);
}

export function composerFileSizeText(bytes: number): string {
  return bytes >= MEGABYTE ? `${(bytes / MEGABYTE).toFixed(1)} МБ` : `${Math.max(1, Math.round(bytes / KILOBYTE))} КБ`;
}
