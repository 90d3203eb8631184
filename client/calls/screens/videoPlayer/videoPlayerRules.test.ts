import { expect, test } from "vitest";
import { decodeBase64UrlText, resumePosition } from "./videoPlayerRules.ts";

test.each([
  [Buffer.from("Ролик?>.mp4").toString("base64url"), "Ролик?>.mp4"],
  ["not base64!", "none"],
  ["_w", "none"],
  [" ", "none"],
])("the query value %j reads %j", (value, text) => expect(decodeBase64UrlText(value, "none")).toBe(text));

test.each([
  [125, 120, 119.95],
  [125, NaN, 125],
  [1, 0.01, 0],
])("second %d of a video of %d seconds resumes at %d", (wanted, duration, position) =>
  expect(resumePosition(wanted, duration)).toBe(position),
);
