/*
 * Checks how writeNumber puts dates and sums into Russian; white space of any kind becomes a plain
 * space first, so the expected texts can be typed normally.
 */
import { expect, test } from "vitest";
import { writeNumber } from "./cellFormats.ts";

const EIGHTH_OF_MARCH = 46_089;

test.each([
  [EIGHTH_OF_MARCH, "[$-419]d\\ mmmm\\ yyyy", "8 марта 2026"],
  [EIGHTH_OF_MARCH + 61, '[$-419]d mmmm yyyy "года"', "8 мая 2026 года"],
  [EIGHTH_OF_MARCH, "mmmm yyyy", "Март 2026"],
  [EIGHTH_OF_MARCH, "dd.mm.yyyy", "08.03.2026"],
  [-1234.567, "#,##0.00\\ [$₽-419]", "-1 234,57 ₽"],
])("%d under %s reads %s", (value, pattern, text) => {
  expect(writeNumber(value, pattern, false).replaceAll(/\s/g, " ")).toBe(text);
});
