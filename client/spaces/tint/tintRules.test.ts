import { expect, test } from "vitest";
import { computeSpaceTint } from "./tintRules.ts";

test("clear, grey, black and white pixels have no say in a picture's colour", () => {
  const dull = [255, 0, 0, 100, 128, 128, 128, 255, 0, 0, 20, 255, 255, 250, 250, 255];
  expect(computeSpaceTint(dull)).toBe("");
  expect(computeSpaceTint([...dull, 20, 80, 200, 255])).toBe("rgb(20 80 200)");
});
