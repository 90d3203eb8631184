// What the same keys type on the two layouts. The last three are punctuation on one of them, so they may be meant as such.
const LATIN_KEYS = "`qwertyuiop[]asdfghjkl;'zxcvbnm,./";
const CYRILLIC_KEYS = "ёйцукенгшщзхъфывапролджэячсмитьбю.";
const PUNCTUATION_KEYS = 3;

/** As texts are compared: most people type "е" for "ё". */
export function foldText(text: string): string {
  return text.toLowerCase().replaceAll("ё", "е");
}

export function searchWords(text: string): readonly string[] {
  return foldText(text).match(/[\p{L}\p{N}]+/gu) ?? [];
}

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
  const variants = [typed, ...both(LATIN_KEYS, CYRILLIC_KEYS), ...both(CYRILLIC_KEYS, LATIN_KEYS)];
  // Among several words, signs are no part of a name: "Ларина М."
  const bare = typed.includes(" ") ? variants.map((variant) => searchWords(variant).join(" ")).filter(Boolean) : [];
  return [...new Set([...variants.map(foldText), ...bare])];
}

export function matchesLayoutTolerantQuery(text: string, variants: readonly string[]): boolean {
  return matchesFolded(foldText(text), variants);
}

/** The server reads a text as it stands, so one that finds nothing is asked for in the other keyboard layout too. */
export async function askInBothLayouts<Answer>(
  query: string,
  ask: (text: string) => Promise<Answer>,
  hasFound: (answer: Answer) => unknown,
): Promise<Answer> {
  let answer = await ask(query);
  // A sign may be a letter there, or a sign.
  for (const text of layoutTolerantQueryVariants(query).slice(1, 3)) {
    if (hasFound(answer)) break;
    answer = await ask(text);
  }
  return answer;
}

/** For lists that are searched by names alone. */
export function queryMatcher(query: string): (text: string) => boolean {
  const variants = layoutTolerantQueryVariants(query);
  return (text) => matchesLayoutTolerantQuery(text, variants);
}

/** The words may stand anywhere in the text. */
export function matchesFolded(text: string, variants: readonly string[]): boolean {
  const holds = (part: string) => text.includes(part);
  return (
    variants.length === 0 ||
    variants.some((variant) => holds(variant) || (variant.includes(" ") && variant.split(" ").every(holds)))
  );
}
