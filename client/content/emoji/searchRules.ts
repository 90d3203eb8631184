export type SearchMatcher = (text: string) => boolean;

export function normalizeSearchText(text: string): string {
  return (
    text
      .normalize("NFC")
      // Compatibility forms would turn some emoji into letters: "™️" into "TM".
      .replace(/\P{Extended_Pictographic}+/gu, (run) => run.normalize("NFKC").toLowerCase())
      .replaceAll("ё", "е")
      .replace(/\uFE0E|\uFE0F/g, "")
      .replace(/[_:\-–—]+/g, " ")
      .trim()
  );
}

/** Every word of the query must begin a word of the text. An emoji or a sign may stand anywhere. */
export function createSearchMatcher(query: string): SearchMatcher {
  const matches = createNormalizedMatcher(query);
  return (text) => matches(normalizeSearchText(text));
}

/** The same for texts that are normalised already: thousands of them are tried at every key. */
export function createNormalizedMatcher(query: string): SearchMatcher {
  const tests = normalizeSearchText(query).split(/\s+/).filter(Boolean).map(wordTest);
  return (text) => tests.every((test) => test(text));
}

function wordTest(word: string): SearchMatcher {
  if (!/^[\p{L}\p{N}]+$/u.test(word) || /\p{Extended_Pictographic}/u.test(word)) return (text) => text.includes(word);
  const atWordStart = new RegExp(`(?<![\\p{L}\\p{N}])${word}`, "u");
  return (text) => text.includes(word) && atWordStart.test(text);
}
