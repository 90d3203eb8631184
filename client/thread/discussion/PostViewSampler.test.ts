import { expect, test } from "vitest";
import { PostViewSampler } from "./PostViewSampler.ts";

const VIEWPORT = 600;

test.each([
  [300, 149, []],
  [300, 150, ["post"]],
  [2000, 299, []],
  [2000, 300, ["post"]],
  [0, 0, []],
])("a post of %i px with %i px in sight for a second", (height, visibleHeight, seen) => {
  const sampler = new PostViewSampler();
  const at = (now: number) => sampler.sample(now, true, VIEWPORT, [{ id: "post", height, visibleHeight }]);
  expect([at(0), at(999), at(1000), at(5000)]).toEqual([[], [], seen, []]);
});

test("a break starts the second anew, and a post that is handed back is told again", () => {
  const sampler = new PostViewSampler();
  const at = (now: number, active = true) =>
    sampler.sample(now, active, VIEWPORT, [{ id: "post", height: 100, visibleHeight: 100 }]);
  expect([at(0), at(500, false), at(600), at(1500), at(1600)]).toEqual([[], [], [], [], ["post"]]);
  sampler.retry(["post"]);
  expect(at(1700)).toEqual(["post"]);
});
