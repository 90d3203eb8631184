/*
 * Compares the three date styles on the same instants: short, short with time, and the chat
 * list's, which omits the year.
 */
import { expect, test } from "vitest";
import { formatConversationTime, formatShortDate } from "./shortDateRules.ts";

/**
 * Without an offset this is read as local time, so the expected texts hold in any time zone.
 */
const now = "2026-12-21T15:00";

test.each([
  ["2026-12-21T09:05", "09:05", "09:05", "09:05"],
  ["2026-12-20T15:00", "20 дек.", "20 дек., 15:00", "20 дек."],
  ["2026-05-03T18:40", "3 мая", "3 мая, 18:40", "3 мая"],
  ["2025-12-21T23:59", "21 дек. 2025", "21 дек. 2025, 23:59", "21 дек."],
  ["вчера", "", "", ""],
  [null, "", "", ""],
])("%s", (value, short, withTime, inList) => {
  expect(formatShortDate(value, { now })).toBe(short);
  expect(formatShortDate(value, { now, includeTime: true })).toBe(withTime);
  expect(formatConversationTime(value, now)).toBe(inList);
});
