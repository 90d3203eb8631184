import type { EmojiCategory, EmojiEntry } from "../../records/emoji.ts";
import { emojiCategories, emojiSearchText, findEmoji } from "./emojiCatalogue.ts";
import { createNormalizedMatcher } from "./searchRules.ts";

const popularEmojis =
  "😂 \u2764\uFE0F 😍 🤣 😊 🙏 😭 😘 👍 😅 🔥 🥰 😁 👏 😉 🤔 😎 😢 😮 👀 🎉 ✨ 😋 😆 🙌 😬 🤗 😡 💯 🤝".split(" ");

const popular: EmojiCategory = { id: "popular", label: "Популярные", emojis: popularEmojis.map(popularEntry) };

/** What the picker lists. No category is empty. */
export function emojiPopoverCategories(query: string, recentEmojis: readonly string[]): EmojiCategory[] {
  const recent = { id: "recent", label: "Недавние", emojis: recentEmojis.flatMap((emoji) => findEmoji(emoji) ?? []) };
  const matches = createNormalizedMatcher(query);
  const narrowed = (category: EmojiCategory) =>
    query.trim() ? { ...category, emojis: category.emojis.filter((one) => matches(emojiSearchText(one))) } : category;
  return [popular, recent, ...emojiCategories].map(narrowed).filter(({ emojis }) => emojis.length > 0);
}

function popularEntry(emoji: string): EmojiEntry {
  return findEmoji(emoji) ?? { emoji, label: "Популярный эмодзи", keywords: ["popular", "часто", "популярный"] };
}
