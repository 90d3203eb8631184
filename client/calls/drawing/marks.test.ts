/*
 * These tests pin down the plain functions behind a drawing: what counts as a valid mark, how it
 * scales to a surface, how a stroke grows under a pointer, how pinching moves the view, and how
 * undo works among several authors. They run on values alone, without a canvas or a room. Most
 * start from one valid arrow and override a few fields, so that a failure points at the rule that
 * broke. The undo test threads one drawing through a series of actions, so the order of its steps
 * matters.
 */
import { expect, test } from "vitest";
import { drawnBy, EMPTY_DRAWING } from "./drawingReducer.ts";
import { extendMark, pinchedViewport, pointWithin, WHOLE_DRAWING } from "./layer/strokeRules.ts";
import { type DrawingMark, fitFrameToBox, isValidDrawingMark, markGeometry, readMark } from "./markRules.ts";

const MARK: DrawingMark = {
  id: "m",
  author: "anna",
  tool: "arrow",
  color: "#FFdf38",
  width: 3,
  points: [
    { x: 0.5, y: 0.5 },
    { x: 1, y: 0 },
  ],
};
/**
 * Scaling goes through floating-point division, so results are compared to six decimals and not
 * exactly.
 */
const near = (value: number) => expect.closeTo(value, 6);
const pointsOf = (count: number) => Array.from({ length: count }, () => ({ x: 0, y: 0 }));

test.each<[string, object, boolean]>([
  ["the longest line", { points: pointsOf(96) }, true],
  ["a longer one", { points: pointsOf(97) }, false],
  ["no points", { points: [] }, false],
  ["a point outside", { points: [{ x: 1.0001, y: 0 }] }, false],
  ["a point that is no number", { points: [{ x: NaN, y: 0 }] }, false],
  ["a point in words", { points: [{ x: "0.5", y: 0 }] }, false],
  ["the widest line", { width: 12 }, true],
  ["a wider one", { width: 12.5 }, false],
  ["a named colour", { color: "red" }, false],
  ["a colour with more in it", { color: "#ffdf38;" }, false],
  ["an empty text", { text: "" }, true],
  ["a text that is null", { text: null }, false],
  ["a long id", { id: "m".repeat(161) }, false],
  ["an unknown tool", { tool: "toString" }, false],
])("whether a mark is taken from others: %s", (_, fields, taken) => {
  // The fields replace those of a valid mark, so the outcome hangs on the overridden field alone.
  expect(isValidDrawingMark({ ...MARK, ...fields })).toBe(taken);
});

test("a foreign mark loses what it has no field for", () => {
  const stuffed = { ...MARK, extra: "x", points: [{ x: 0, y: 0, extra: "x" }] };
  expect(readMark(stuffed, "olga")).toEqual({ ...MARK, author: "olga", points: [{ x: 0, y: 0 }] });
});

test("a mark covers the same share of the picture at every size", () => {
  // The width limits the scale: 1000 / 1920 is less than 1000 / 1080. The height becomes 1080 *
  // 1000 / 1920 = 562.5, and half of the remaining 437.5 lies above.
  const fitted = { left: near(0), top: near(218.75), width: near(1000), height: near(562.5) };
  expect(fitFrameToBox({ width: 1000, height: 1000 }, { width: 1920, height: 1080 })).toEqual(fitted);
  expect(fitFrameToBox({ width: 800, height: 600 }, { width: 0, height: 0 })).toMatchObject({
    width: 800,
    height: 600,
  });
  const [large, small] = [markGeometry(MARK), markGeometry(MARK, { width: 600, height: 337.5 })];
  // On 1920 a unit is 1.6, so the stroke is 3 * 1.6 = 4.8 and the font 7 * 4.8 = 33.6. On 600 the
  // unit is 0.5, which gives 1.5 and 10.5.
  expect([large.stroke, large.fontSize, small.stroke, small.fontSize]).toEqual([4.8, 33.6, 1.5, 10.5].map(near));
  expect(large.box).toEqual({ x: 960, y: 0, width: 960, height: 540 });
});

test("a slow circle stays round from its beginning to its end, and a shape has two corners", () => {
  // 600 steps of 0.01 radians make almost a full turn, far more positions than the 96 points a
  // mark may hold, so the line has to be thinned while it grows.
  const onCircle = (step: number) => ({ x: 0.5 + 0.4 * Math.cos(step / 100), y: 0.5 + 0.4 * Math.sin(step / 100) });
  let line: DrawingMark = { ...MARK, tool: "pen", points: [onCircle(0)] };
  let box: DrawingMark = { ...line, tool: "rectangle" };
  for (let step = 1; step <= 600; step++) {
    line = extendMark(line, onCircle(step));
    box = extendMark(box, onCircle(step));
    expect(isValidDrawingMark(line)).toBe(true);
  }
  expect([line.points[0], line.points.at(-1), box.points.length]).toEqual([onCircle(0), onCircle(600), 2]);
  const strides = line.points.slice(1).map(({ x, y }, index) => {
    const last = line.points[index] ?? { x, y };
    return Math.hypot(x - last.x, y - last.y);
  });
  // The path is about 0.4 * 6 = 2.4 long. Spread evenly over 95 strides that is 0.025 each, so the
  // bound fails if thinning leaves one part of the circle much coarser.
  expect(Math.max(...strides)).toBeLessThan(0.06);
});

test("a pointer outside the canvas counts at its edge, and a zoomed drawing leaves no gap", () => {
  const size = { width: 300, height: 100 };
  expect(pointWithin({ left: 10, top: 10, ...size }, { x: 110, y: 500 })).toEqual({ x: 0.3333, y: 1 });
  const start = { distance: 10, x: 0, y: 0 };
  // Twice the distance gives twice the scale. The shift of 900 stops at 150, half of the 300 by
  // which the drawing has outgrown the canvas.
  expect(pinchedViewport(start, { distance: 20, x: 900, y: 0 }, WHOLE_DRAWING, size)).toEqual({
    scale: 2,
    x: 150,
    y: 0,
  });
  expect(pinchedViewport(start, { distance: 1, x: 9, y: 9 }, WHOLE_DRAWING, size)).toEqual(WHOLE_DRAWING);
});

test("undo touches nobody else's marks, and brings no second mark of one id", () => {
  let drawing = EMPTY_DRAWING;
  function act(author: string, action: object) {
    const next = drawnBy(author, action, drawing, 3);
    if (next && next !== "refused") drawing = next;
    return next === "refused" ? next : drawing.marks.map(({ id }) => id);
  }
  const add = (id: string) => ({ type: "add", mark: { ...MARK, id } });
  act("anna", add("a"));
  expect(act("olga", add("o"))).toEqual(["a", "o"]);
  // An id in use is refused whoever drew the mark that holds it.
  expect(act("olga", add("a"))).toBe("refused");
  expect(act("anna", { type: "undo" })).toEqual(["o"]);
  act("olga", add("a"));
  // Olga's mark has taken the id since Anna's undo, so bringing Anna's back would put two marks
  // under one id.
  expect(act("anna", { type: "redo" })).toBe("refused");
  expect(act("olga", { type: "clear-own" })).toEqual([]);
  expect(act("olga", { type: "undo" })).toEqual(["o", "a"]);
  act("olga", add("third"));
  // The limit passed to drawnBy is 3, and "o", "a" and "third" fill it.
  expect(act("anna", add("fourth"))).toBe("refused");
});
