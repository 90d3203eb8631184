import { expect, test } from "vitest";
import { isSafeCssColor, readPageBackgroundParam } from "./pageBackground.ts";

test.each([
  ["?background=#ffcc00", "#ffcc00"],
  ["#ffcc00", null],
  ["?background=rgba(0, 0, 0, .5)", "rgba(0, 0, 0, .5)"],
  ["?background=hsl(10deg,20%25,30%25)", "hsl(10deg,20%,30%)"],
  ["?background=white", "white"],
  ["?background=rgba(0,0,0,1.5)", null],
  ["?background=rgb(0 0 0)", null],
  ["?background=red;position:fixed", null],
  ["?background=url(//example.com/a)", null],
])("the address %s paints the page %s", (address, colour) => {
  const asked = readPageBackgroundParam(new URL(address, "https://example.com"));
  expect(isSafeCssColor(asked) ? asked : null).toBe(colour);
});
