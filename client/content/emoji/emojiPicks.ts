import { readStoredJson, writeStored } from "../../core/storage/webStorage.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";

const recentEmojiStorageKey = "velmo.emoji.recents";
const MOST_RECENTS = 32;
const MOST_STORED = 24;

/** Newest first. */
export const recentEmojis = defineSlice("recentEmojis", "account", () => {
  const stored = readStoredJson(recentEmojiStorageKey);
  const emojis: unknown[] = Array.isArray(stored) ? stored : [];
  return { emojis: emojis.filter((emoji) => typeof emoji === "string").slice(0, MOST_STORED) };
});

export function recordRecentEmoji(app: AppRuntime, emoji: string): void {
  const recents = app.slice(recentEmojis);
  const emojis = [...new Set([emoji, ...recents.get().emojis])].slice(0, MOST_RECENTS);
  recents.set({ emojis });
  writeStored(recentEmojiStorageKey, JSON.stringify(emojis.slice(0, MOST_STORED)));
}

/** Also in memory, where the end of the account has just had them read again. */
export function forgetRecentEmojis(app: AppRuntime): void {
  writeStored(recentEmojiStorageKey, null);
  app.slice(recentEmojis).set({ emojis: [] });
}
