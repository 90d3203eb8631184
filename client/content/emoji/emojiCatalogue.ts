import { table } from "virtual:emoji-table";
import type { EmojiCategory, EmojiEntry } from "../../records/emoji.ts";
import { normalizeSearchText } from "./searchRules.ts";

export const emojiCategories: readonly EmojiCategory[] = table;

const emojiByNormalizedForm = new Map(listAllEmojis().map((entry) => [normalizeSearchText(entry.emoji), entry]));
const searchTexts = new WeakMap<EmojiEntry, string>();
const graphemes = new Intl.Segmenter();

export function listAllEmojis(): EmojiEntry[] {
  return emojiCategories.flatMap(({ emojis }) => emojis);
}

/** With or without its variation selectors. */
export function findEmoji(emoji: string): EmojiEntry | undefined {
  return emojiByNormalizedForm.get(normalizeSearchText(emoji));
}

export function emojiSearchText(entry: EmojiEntry): string {
  const text = searchTexts.get(entry) ?? normalizeSearchText([entry.emoji, entry.label, ...entry.keywords].join(" "));
  searchTexts.set(entry, text);
  return text;
}

/** Puts its words in the place of every known emoji, so that a sticker is found by them. */
export function emojiKeywordsText(text: string): string {
  return Array.from(graphemes.segment(text), ({ segment }) => {
    const entry = findEmoji(segment);
    return entry ? emojiSearchText(entry) : segment;
  }).join(" ");
}
