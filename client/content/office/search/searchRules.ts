export function normalizeForPreviewSearch(text: string): string {
  return text.normalize("NFKC").toLocaleLowerCase();
}

/** `query` is normalised already. */
export function isHit(text: string, query: string): boolean {
  return query !== "" && normalizeForPreviewSearch(text).includes(query);
}

/** The text in pieces, of which every second one matches. Where normalising moves letters, all of it does. */
export function splitAtHits(text: string, query: string): string[] {
  if (!isHit(text, query)) return [text];
  const normalized = normalizeForPreviewSearch(text);
  if (normalized.length !== text.length) return ["", text];
  let end = 0;
  const take = (length: number) => text.slice(end, (end += length));
  return normalized
    .split(query)
    .flatMap((between, index) => (index === 0 ? [take(between.length)] : [take(query.length), take(between.length)]));
}
