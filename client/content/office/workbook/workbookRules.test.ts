import { expect, test } from "vitest";
import { columnLetters, createAxisLayout, frozenCount, steppedOffset, tileStarts } from "./axisRules.ts";
import { sheetRows } from "./cellRules.ts";

const sizes = (...pairs: [number, number][]) => pairs.map(([index, size]) => ({ index, size }));

test("an axis takes the last size given for an index, steps over hidden ones, and is never under half size", () => {
  const axis = createAxisLayout(5, 20, sizes([3, 10], [1, 99], [2, 0], [1, 40], [9, 500]), 0.25);
  expect([0, 1, 2, 3, 4, 5].map(axis.offset)).toEqual([0, 10, 30, 30, 35, 45]);
  expect([-5, 9.9, 10, 30, 45, 1e9].map(axis.indexAt)).toEqual([0, 0, 1, 3, 4, 4]);
  expect([steppedOffset(axis, 9.5, 1), steppedOffset(axis, 30, -1), steppedOffset(axis, 0, -1)]).toEqual([30, 10, 0]);
});

test("the tiles needed are those of the view and of the frozen part", () => {
  const axis = createAxisLayout(1000, 20, [], 1);
  const view = { start: 9900, length: 600 };
  expect(tileStarts(axis, view, 0, 50)).toEqual([450, 500]);
  expect(tileStarts(axis, view, 2, 50)).toEqual([0, 450, 500]);
  expect(tileStarts(axis, view, 2, 0)).toEqual([]);
  expect(tileStarts(createAxisLayout(0, 20, [], 1), view, 0, 50)).toEqual([]);
  expect([frozenCount(axis, 2, 600), frozenCount(axis, 40, 600)]).toEqual([2, 0]);
});

test("a merged range is one cell however many tiles bring it, and hides what lies under it", () => {
  const merges = [{ startRow: 1, startColumn: 1, endRow: 2, endColumn: 3 }];
  const start = { row: 1, column: 1, type: "boolean", boolean: true };
  const rows = sheetRows([
    { merges, cells: [start, { row: 2, column: 4, type: "number", number: 0 }, { row: 2, column: 2, text: "скрыто" }] },
    { merges, cells: [start] },
  ]);
  expect(rows).toMatchObject([
    { endRow: 3, cells: [{ text: "TRUE", endRow: 3, endColumn: 4 }] },
    { cells: [{ text: "0", column: 4 }] },
  ]);
});

test("columns are lettered", () => {
  expect([0, 25, 26, 701, 702].map(columnLetters)).toEqual(["A", "Z", "AA", "ZZ", "AAA"]);
});
