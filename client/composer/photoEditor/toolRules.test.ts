import { expect, test } from "vitest";
import { type Crop, defaultEditRecipe } from "../../core/media/editRecipe.ts";
import { centeredAspectCrop, FREE_CROP } from "./cropRules.ts";
import { beginDrag, type ToolWork, withNewText, withTextChanged } from "./toolRules.ts";

type Place = [x: number, y: number];

const picture = { width: 4000, height: 3000 };
const sides = ({ x, y, width, height }: Crop) => [x, y, width, height].map((side) => Number(side.toFixed(4)));

function drag(work: ToolWork, [x, y]: Place, to: Place) {
  const brush = { color: "red", strokeWidth: 0.01 };
  const begun = beginDrag(work, { point: { x, y }, reach: { width: 0.02, height: 0.02 }, picture, brush, id: "new" });
  return begun.moveTo?.({ x: to[0], y: to[1] }, begun.work.recipe) ?? begun.work.recipe;
}

test.each([
  [16 / 9, [0, 0.125, 1, 0.75]],
  [1, [0.125, 0, 0.75, 1]],
  [-1, [0, 0, 1, 1]],
])("the preset %f takes the middle", (ratio, expected) => {
  expect(sides(centeredAspectCrop(ratio, picture))).toEqual(expected);
});

test.each<[string, number, Place, Place, number[]]>([
  ["a corner follows the pointer", 0, [0.61, 0.59], [0.9, 0.7], [0.2, 0.2, 0.7, 0.5]],
  ["a corner may pass the opposite one", 0, [0.6, 0.2], [0.1, 0.9], [0.1, 0.6, 0.1, 0.3]],
  ["the frame never vanishes", 0, [0.6, 0.6], [0.2, 0.2], [0.2, 0.2, 0.01, 0.01]],
  ["a square stays one at the picture's edge", 1, [0.6, 0.6], [1, 1], [0.2, 0.2, 0.6, 0.8]],
  ["the frame moves as far as the edge", 0, [0.3, 0.3], [1, 0], [0.6, 0, 0.4, 0.4]],
  ["a press outside draws a new frame", 0, [0.9, 0.9], [0.7, 0.8], [0.7, 0.8, 0.2, 0.1]],
])("%s", (_name, ratio, from, to, expected) => {
  const recipe = { ...defaultEditRecipe, crop: { x: 0.2, y: 0.2, width: 0.4, height: 0.4 } };
  const work: ToolWork = { tool: "crop", recipe, preset: { label: "", ratio }, selectedTextId: "" };
  expect(sides(drag(work, from, to).crop)).toEqual(expected);
});

test("a text on a turned picture reads upright, and is taken where it is seen", () => {
  const recipe = { ...defaultEditRecipe, rotation: 90 };
  const work = withNewText({ tool: "text", recipe, preset: FREE_CROP, selectedTextId: "" }, "text", "red");
  expect(work.recipe.texts).toMatchObject([{ rotation: -90, x: 0.4, y: 0.7 }]);
  // On the source it runs upwards, not to the right.
  expect(drag(work, [0.55, 0.72], [0, 0])).toBe(work.recipe);
  expect(drag(work, [0.42, 0.5], [0.42, 1]).texts).toMatchObject([{ x: expect.closeTo(0.4), y: 1 }]);
});

test("a text that grows stays on the picture, and one that is dragged goes anywhere", () => {
  const { recipe } = withNewText(
    { tool: "text", recipe: defaultEditRecipe, preset: FREE_CROP, selectedTextId: "" },
    "t",
    "red",
  );
  const startOf = (changes: object) => withTextChanged(recipe, "t", changes).texts[0]?.x;
  expect(startOf({ text: "Казань" })).toBe(0.3);
  expect(startOf({ text: "ОТКРЫТИЕ ОТДЕЛЕНИЯ" })).toBeCloseTo(0.19);
  expect(startOf({ text: "Казань, улица Баумана, дом 15" })).toBe(0);
  expect(startOf({ x: 0.9 })).toBe(0.9);
});
