import { expect, test } from "vitest";
import type { Attachment, AttachmentKind } from "../../records/message.ts";
import { albumLayout, albumRows, mediaBubbleWidth, pickTripleLayout } from "./albumLayout.ts";
import { fitMediaSize } from "./mediaSize.ts";

const filesOf = (...kinds: AttachmentKind[]) => kinds.map((kind) => ({ kind }) as Attachment);

test("an album shows ten pictures and videos, counts the rest, and leaves other files out", () => {
  const many = albumLayout(filesOf("file", "video", ...Array<AttachmentKind>(11).fill("image")));
  expect(many).toMatchObject({ layout: "grid", overflowCount: 2 });
  expect([many.items.length, many.visibleItems.length, many.otherAttachments.length]).toEqual([12, 10, 1]);
  expect(albumLayout(filesOf("image", "file", "image")).layout).toBe("pair");
  expect(albumLayout(undefined)).toMatchObject({ layout: "single", visibleItems: [] });
});

test("rows hold every item once and in order, and none stands alone", () => {
  for (const count of [2, 4, 5, 6, 7, 8, 9, 10]) {
    expect(albumRows(count).flat()).toEqual([...Array(count).keys()]);
    expect(albumRows(count).every((row) => row.length === 2 || row.length === 3)).toBe(true);
  }
});

test.for([
  [16 / 9, 420, 236.25],
  [0.5, 200, 400],
  [0.2, 180, 400],
  [30, 420, 35],
  [NaN, 400, 400],
  [-1, 400, 400],
])("a single picture of ratio %d gets %d × %d", ([ratio, width, height]) => {
  expect(fitMediaSize(ratio)).toEqual({ width, height });
});

test.for([
  [[1, 1, 1], "tall", 0],
  [[1.3, 2, 2], "wide", 1],
  [[1, 0.78, 0.5], "tall", 2],
  [[1.2, 0.7, 0.7], "tall", 1],
  [[undefined, 0, 1.3], "wide", 2],
] as const)("of three pictures %j a %s one leads: %d", ([ratios, direction, leadIndex]) => {
  expect(pickTripleLayout(ratios)).toEqual({ direction, leadIndex });
});

test("a caption widens the bubble of a narrow picture", () => {
  expect(mediaBubbleWidth(200, true, 420, 315)).toEqual({ bubbleWidth: 315, centersMedia: true });
  expect(mediaBubbleWidth(200, false, 420, 315)).toEqual({ bubbleWidth: 200, centersMedia: false });
});
