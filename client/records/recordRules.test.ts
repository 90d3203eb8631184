import { expect, test } from "vitest";
import { boundedSliceAround } from "./byteSize.ts";
import { applyChangedFields } from "./fieldPatch.ts";
import { isRingtoneSetting } from "./personalMedia.ts";

// As JSON each letter takes four bytes.
test.each([
  [2, 4, 99, "абвг"],
  [0, 3, 99, "абв"],
  [99, 2, 99, "де"],
  [3, 9, 15, "вгд"],
  [3, 9, 1, "г"],
])("the slice around %i of at most %i items and %i bytes is %s", (index, maxCount, maxBytes, expected) => {
  expect(boundedSliceAround([..."абвгде"], index, maxCount, maxBytes).join("")).toBe(expected);
});

test("only what changed between two versions is carried over to a third", () => {
  type Item = { body: string; tags: string[]; pinned?: boolean };
  const held: Item = { body: "old", tags: ["local"], pinned: true };
  const patched = applyChangedFields<Item>(held, { body: "old", tags: [], pinned: true }, { body: "new", tags: [] });
  expect(patched).toStrictEqual({ body: "new", tags: ["local"] });
});

const ID = "0a1b2c3d-0000-4000-8000-000000000000";
const AUDIO = { id: ID, content_type: "audio/wav", asset_url: `/v1/profile/me/ringtone/assets/${ID}` };

test.each([
  [{ revision: 0, audio: null }, true],
  [{ revision: 1, audio: AUDIO }, true],
  [{ revision: 0, audio: AUDIO }, false],
  [{ revision: 1.5, audio: null }, false],
  [{ revision: 1, audio: { ...AUDIO, asset_url: `https://evil.example${AUDIO.asset_url}` } }, false],
  [{ revision: 1, audio: { ...AUDIO, content_type: "audio/mpeg" } }, false],
])("%j is a ringtone setting: %s", (value, expected) => {
  expect(isRingtoneSetting(value)).toBe(expected);
});
