// What the same keys type on the two layouts. The last three are punctuation on one of them, so they may be meant as such.
const LATIN_KEYS = "`qwertyuiop[]asdfghjkl;'zxcvbnm,./";
const CYRILLIC_KEYS = "ёйцукенгшщзхъфывапролджэячсмитьбю.";
const PUNCTUATION_KEYS = 3;

/** The query as typed, and as it would read had the other keyboard layout been on. None for a blank query. */
export function layoutTolerantQueryVariants(query: string): string[] {
  const typed = query.trim().toLowerCase();
  if (!typed) return [];
  const convertByKeyboardLayout = (from: string, to: string) =>
    Array.from(typed, (key) => to[from.indexOf(key)] ?? key).join("");
  const both = (from: string, to: string) => [
    convertByKeyboardLayout(from.slice(0, -PUNCTUATION_KEYS), to),
    convertByKeyboardLayout(from, to),
  ];
  return [...new Set([typed, ...both(LATIN_KEYS, CYRILLIC_KEYS), ...both(CYRILLIC_KEYS, LATIN_KEYS)])];
}

export function matchesLayoutTolerantQuery(text: string, variants: readonly string[]): boolean {
  const lowered = text.toLowerCase();
  return variants.length === 0 || variants.some((variant) => lowered.includes(variant));
}
