import { expect, test } from "vitest";
import { formatTrendDayLabel, formatWaitDuration } from "./dashboardTexts.ts";

test.each([
  [undefined, "—"],
  [0, "—"],
  [10, "0 мин"],
  [89, "1 мин"],
  [3600, "1 ч"],
  [5430, "1 ч 31 мин"],
])("%s seconds are %s", (seconds, text) => expect(formatWaitDuration(seconds)).toBe(text));

test("a day keeps its date west of Greenwich, and any other label stays", () => {
  expect(["2026-03-05", "неделя 9", "2026-13-45"].map(formatTrendDayLabel)).toEqual([
    "05.03",
    "неделя 9",
    "2026-13-45",
  ]);
});
