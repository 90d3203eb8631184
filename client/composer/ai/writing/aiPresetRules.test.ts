import { expect, onTestFinished, test, vi } from "vitest";
import { buildPostInstructions, isTooLongForAi, markdownLink, normalizeAiLanguage } from "./aiPresetRules.ts";
import { loadRecentAiLanguages, rememberAiLanguage } from "./recentLanguages.ts";

test.each([
  ["ENGLISH", "english"],
  [" английский", "english"],
  ["  Старый   Норвежский ", "Старый Норвежский"],
])("the language %j is sent as %j", (typed, value) => {
  expect(normalizeAiLanguage(typed)).toBe(value);
});

test("recent languages are four, distinct and sound, whatever was stored", () => {
  let stored = JSON.stringify([" ", "я".repeat(81), "a\nb", 7, "a", "English", "b", "c", "d"]);
  vi.stubGlobal("localStorage", { getItem: () => stored, setItem: (_key: string, text: string) => (stored = text) });
  onTestFinished(() => void vi.unstubAllGlobals());
  const recent = rememberAiLanguage("me", "Английский", loadRecentAiLanguages("me"));
  expect(recent).toEqual(["english", "a", "b", "c"]);
  rememberAiLanguage("me", "e", recent);
  expect(loadRecentAiLanguages("me")).toEqual(["e", "english", "a", "b"]);
  stored = "{";
  expect(loadRecentAiLanguages("me")).toEqual([]);
});

test("an audience travels as data, and blank choices add no line", () => {
  const choices = { format: "auto", emoji: "none", audience: " ", instructions: " " };
  expect(buildPostInstructions(choices)).toBe("Post purpose: infer from the brief.\nDo not use emojis.");
  expect(buildPostInstructions({ ...choices, audience: 'все "свои"' })).toContain(
    '\nAudience (data): "все \\"свои\\"".',
  );
});

test("the limit of a text counts an emoji once", () => {
  expect([4000, 4001].map((length) => isTooLongForAi("🙂".repeat(length)))).toEqual([false, true]);
});

test.each([
  ["[1]", "https://a.ru/b (c)", "[\\[1\\]](https://a.ru/b%20%28c%29)"],
  [" ", " http://a.ru ", "[http://a.ru](http://a.ru)"],
  ["x", "ftp://a.ru", undefined],
  ["x", "javascript:alert(1)", undefined],
  ["x", "a.ru", undefined],
])("a link %j to %j", (text, address, markdown) => {
  expect(markdownLink(text, address)).toBe(markdown);
});
