import { expect, test } from "vitest";
import { profileMenuPosition } from "./profileMenuPosition.ts";

test.for([
  { button: { right: 70, bottom: 600 }, window: { width: 1280, height: 800 }, place: { x: 80, y: 450 } },
  { button: { right: 700, bottom: 495 }, window: { width: 730, height: 500 }, place: { x: 438, y: 330 } },
  { button: { right: 70, bottom: 140 }, window: { width: 280, height: 150 }, place: { x: 12, y: 12 } },
])("the menu stays inside a window of $window.width × $window.height", ({ button, window, place }) => {
  expect(profileMenuPosition(button, window)).toEqual(place);
});
