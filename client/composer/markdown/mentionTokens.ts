/** While Markdown is written or parsed, a mention stands in it as one word of letters and digits that nothing escapes. */
export function mentionTokenBase(text: string): string {
  let base = "VELMOMENTIONTOKEN";
  while (text.includes(base)) base += "X";
  return base;
}

export function mentionToken(base: string, index: number): string {
  return `${base}${index}END`;
}

/** Captures the index. Beside a format marker the writer may turn a token's first or last letter into a reference. */
export function mentionTokenPattern(base: string): RegExp {
  return new RegExp(`(?:V|&#x56;)${base.slice(1)}(\\d+)EN(?:D|&#x44;)`, "g");
}
