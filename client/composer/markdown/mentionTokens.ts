/** While Markdown is written or parsed, a mention stands in it as one word of letters and digits that nothing escapes. */
export function mentionTokenBase(text: string): string {
  let base = "VELMOMENTIONTOKEN";
  for (const [taken] of text.matchAll(/VELMOMENTIONTOKENX*/g)) if (taken.length >= base.length) base = `${taken}X`;
  return base;
}

/**
 * Whether a format marker counts depends on what it touches. The reader gets a mention as a link, which begins and
 * ends with punctuation, so the word stands between two brackets that mean nothing in Markdown.
 */
export function mentionToken(base: string, index: number): string {
  return `⟦${base}${index}END⟧`;
}

/** Captures the index. */
export function mentionTokenPattern(base: string): RegExp {
  return new RegExp(`⟦${base}(\\d+)END⟧`, "g");
}
