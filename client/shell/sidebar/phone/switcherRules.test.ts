import { expect, test } from "vitest";
import {
  parseSpaceSwitcherState,
  recordRecentSpace,
  spaceSwitcherShortcuts,
  togglePinnedSpace,
} from "./switcherRules.ts";

const keys = (ids: string) => [...ids].map((id) => `folder:${id}`);
const state = (pinned: string, recent: string) =>
  ({ version: 1, pinnedKeys: keys(pinned), recentKeys: keys(recent) }) as const;

test.each([
  ["another version", { ...state("a", "b"), version: 2 }, state("", "")],
  ["no record", "folder:a", state("", "")],
  ["repeats and too many", state("aabcd", "adefghijklmn"), state("abc", "defghijklm")],
  ["bad keys", { version: 1, pinnedKeys: ["folder:", "chat:a", 7, "folder:a"], recentKeys: {} }, state("a", "")],
])("a stored state with %s", (_, stored, expected) => {
  expect(parseSpaceSwitcherState(stored)).toEqual(expected);
});

test("a pin leaves the recent ones and never returns there; a fourth is refused", () => {
  expect(togglePinnedSpace(state("a", "bc"), "folder:c").state).toEqual(state("ca", "b"));
  expect(recordRecentSpace(state("a", "bc"), "folder:a")).toEqual(state("a", "bc"));
  expect(togglePinnedSpace(state("abc", ""), "folder:d")).toEqual({ outcome: "limit", state: state("abc", "") });
  expect(togglePinnedSpace(state("abc", ""), "folder:b").state).toEqual(state("ac", ""));
});

test.each([
  ["", state("", ""), "abc"],
  ["folder:e", state("", ""), "eab"],
  ["folder:e", state("xd", "ec"), "edc"],
])("shortcuts are the current %j, pinned, recent and other ones that exist", (active, held, expected) => {
  expect(spaceSwitcherShortcuts(active, held, keys("abcde"))).toEqual(keys(expected));
});
