import { expect, test, vi } from "vitest";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { emojiCategories, emojiKeywordsText, findEmoji, listAllEmojis } from "./emojiCatalogue.ts";
import { forgetRecentEmojis, recentEmojis, recordRecentEmoji } from "./emojiPicks.ts";
import { emojiPopoverCategories } from "./emojiPopoverCategories.ts";
import { gridRows, placeForKey } from "./gridRules.ts";

const found = (query: string) =>
  emojiPopoverCategories(query, []).flatMap(({ emojis }) => emojis.map((one) => one.emoji));

test("the table holds each emoji once, fully qualified, in the order of code points", () => {
  const all = listAllEmojis().map(({ emoji }) => emoji);
  expect([all.length, new Set(all).size]).toEqual([3953, 3953]);
  // The newest emoji may be unknown to this engine; a wrongly placed selector is not.
  const unqualified = (emoji: string) =>
    /^\p{RGI_Emoji}$/v.test(emoji.replaceAll("\uFE0F", "")) && emoji.includes("\uFE0F");
  expect(all.filter(unqualified)).toEqual([]);
  expect(all).toEqual(expect.arrayContaining(["👍", "\u2764\uFE0F", "#\uFE0F\u20E3"]));

  const smileys = emojiCategories[0]?.emojis.map(({ emoji }) => emoji) ?? [];
  expect([smileys.length, smileys[0], smileys.at(-1)]).toEqual([209, "😀", "\u{1FAEF}"]);
  const at = smileys.indexOf("🙅");
  expect(smileys.slice(at + 1, at + 4)).toEqual(["🙅\u200D♀\uFE0F", "🙅\u200D♂\uFE0F", "🙅🏻"]);
  expect(findEmoji("🏿")?.label).toBe("очень темный тон кожи");
});

test.for([
  ["слезы", "😂", true],
  ["smile", "😀", true],
  ["mile", "😀", false],
  ["ｓｍｉｌｅ", "😀", true],
  ["UP_thumbs", "👍", true],
  ["+1", "👍", true],
  ["\u2764", "\u2764\uFE0F", true],
  ["палец light", "👍🏻", true],
  ["палец light", "👍", false],
  ["(", "😀", false],
] as const)("«%s» and %s: %s", ([query, emoji, isFound]) => {
  expect(found(query).includes(emoji)).toBe(isFound);
});

test("recent emoji follow the popular ones, without those that are unknown, and empty categories go", () => {
  const [popular, recent] = emojiPopoverCategories(" ", ["🦊", "не эмодзи"]);
  expect([popular?.emojis.length, recent?.emojis.map(({ emoji }) => emoji)]).toEqual([30, ["🦊"]]);
  expect(emojiPopoverCategories("лиса", ["🦊"]).map(({ id }) => id)).toEqual(["recent", "nature"]);
});

test("a joined sequence gives its own words, and other signs stay", () => {
  expect(emojiKeywordsText("👨\u200D👩\u200D👧§")).toMatch(/^\S+ семья.* §$/);
});

test("keys move over titles and short lines, and stop at the ends", () => {
  const category = (count: number) => ({ id: "", label: "", emojis: listAllEmojis().slice(0, count) });
  // Title, 3, 1, title, 2.
  const rows = gridRows([category(4), category(2)], 3);
  for (const [row, column, key, ...reached] of [
    [1, 2, "ArrowDown", 2, 0],
    [2, 0, "ArrowRight", 4, 0],
    [4, 0, "ArrowLeft", 2, 0],
    [2, 0, "ArrowLeft", 1, 2],
    [4, 1, "ArrowUp", 2, 0],
    [1, 0, "ArrowLeft", 1, 0],
    [4, 1, "ArrowRight", 4, 1],
    [1, 2, "PageDown", 4, 1],
    [4, 1, "PageUp", 1, 1],
  ] as const) {
    expect(Object.values(placeForKey(rows, { row, column }, key) ?? {}), `${key} from ${row}`).toEqual(reached);
  }
});

test("nobody else at the computer sees the recent emoji", () => {
  const stored = new Map<string, string>();
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
    removeItem: (key: string) => void stored.delete(key),
  });
  const app = createAppRuntime([]);
  const recents = () => app.slice(recentEmojis).get().emojis;
  app.beginAccount("anna");
  recordRecentEmoji(app, "🦊");
  expect([recents(), stored.size]).toEqual([["🦊"], 1]);
  app.endAccount();
  forgetRecentEmojis(app);
  app.beginAccount("boris");
  expect([recents(), stored.size]).toEqual([[], 0]);
});
