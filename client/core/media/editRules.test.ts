import { expect, test } from "vitest";
import { isAnimatedImage } from "./animatedImage.ts";
import { appendUniqueFiles, cloneFileAsAttachmentMode, isSentAsFile } from "./attachedFiles.ts";
import { editOutputSize, sourceToViewPoint, viewToSourcePoint } from "./editGeometry.ts";
import {
  currentEditSource,
  editStateKey,
  mediaEditHistoryReducer,
  newEditHistory,
  withFileEditMeta,
} from "./editHistory.ts";
import { defaultEditRecipe } from "./editRecipe.ts";
import { getFileEditMeta } from "./fileEditMeta.ts";
import { restoreMediaEditMetadata, serializeMediaEditMetadata, type StoredEditMeta } from "./storedEditMeta.ts";

const state = (sourceId: string) => ({ sourceId, recipe: defaultEditRecipe });
const applied = (...ids: string[]) =>
  ids.reduce((history, id) => mediaEditHistoryReducer(history, { type: "apply", value: state(id) }), newEditHistory());
const file = (name: string, type = "image/png") => new File([name], name, { type, lastModified: 1 });

test("the history keeps fifty steps, and only a real change costs the redo", () => {
  let history = applied(...Array.from({ length: 51 }, (_, step) => `${step}`));
  for (let step = 0; step < 60; step++) history = mediaEditHistoryReducer(history, { type: "undo" });
  expect([history.present.sourceId, history.future.length]).toEqual(["0", 50]);
  expect(mediaEditHistoryReducer(history, { type: "redo" }).present.sourceId).toBe("1");

  const reordered = { recipe: { ...defaultEditRecipe, crop: { height: 1, width: 1, y: 0, x: 0 } }, sourceId: "0" };
  expect(editStateKey(reordered)).toBe(editStateKey(history.present));
  expect(editStateKey({ ...reordered, recipe: { ...defaultEditRecipe, rotation: 90 } })).not.toBe(
    editStateKey(reordered),
  );
  expect(mediaEditHistoryReducer(history, { type: "apply", value: reordered })).toBe(history);
  expect(mediaEditHistoryReducer(history, { type: "apply", value: state("new") }).future).toEqual([]);
});

test("a stored record brings back the original and the AI results that the history still names", async () => {
  const sources = { kept: file("kept"), dropped: file("dropped") };
  const stored = serializeMediaEditMetadata(withFileEditMeta(file("original"), { history: applied("kept"), sources }));
  const restored = restoreMediaEditMetadata(file("export"), structuredClone(stored));
  expect(Object.keys(getFileEditMeta(restored)?.sources ?? {})).toEqual(["kept"]);
  expect(await currentEditSource(restored).text()).toBe("kept");
  const asFile = cloneFileAsAttachmentMode(restored, true);
  expect([asFile.name, asFile.type, await asFile.text()]).toEqual(["original", "image/png", "original"]);

  const newer = { ...stored, recipe: { version: 2 } } as unknown as StoredEditMeta;
  expect(getFileEditMeta(restoreMediaEditMetadata(file("export"), newer))).toBeUndefined();
});

test("with one original among them, all pictures are originals, and no file joins twice", () => {
  const original = cloneFileAsAttachmentMode(file("a"), true);
  const others = [file("a"), file("b.HEIC", ""), file("c", "application/pdf")];
  for (const files of [appendUniqueFiles([original], [...others, ...others]), appendUniqueFiles(others, [original])]) {
    expect(files.map((one) => `${one.name} ${isSentAsFile(one)}`)).toEqual(["a true", "b.HEIC true", "c false"]);
  }
});

test("an original that joins an edited photo goes as a photo, too, and the edits stay", () => {
  const edited = withFileEditMeta(file("a"), { recipe: { ...defaultEditRecipe, rotation: 90 } });
  const files = appendUniqueFiles([edited], [cloneFileAsAttachmentMode(file("b"), true)]);
  expect([files[0], ...files.map(isSentAsFile)]).toEqual([edited, false, false]);
});

test.each([
  [0, { x: 0, y: 0 }, { width: 2560, height: 1707 }],
  [90, { x: 1, y: 0 }, { width: 1707, height: 2560 }],
  [180, { x: 1, y: 1 }, { width: 2560, height: 1707 }],
  [270, { x: 0, y: 1 }, { width: 1707, height: 2560 }],
])("turned by %i°, the crop's first corner lands at %j", (rotation, corner, size) => {
  const recipe = { ...defaultEditRecipe, rotation, crop: { x: 0.25, y: 0.5, width: 0.5, height: 0.5 } };
  expect(sourceToViewPoint({ x: 0.25, y: 0.5 }, recipe)).toEqual(corner);
  expect(viewToSourcePoint(corner, recipe)).toEqual({ x: 0.25, y: 0.5 });
  expect(editOutputSize({ width: 6000, height: 4000 }, recipe)).toEqual(size);
});

test("a long screenshot and a panorama stay sharp", () => {
  const sizeOf = (width: number, height: number) => editOutputSize({ width, height }, defaultEditRecipe);
  expect(sizeOf(1080, 12_000)).toEqual({ width: 1080, height: 12_000 });
  expect(sizeOf(12_000, 2400)).toEqual({ width: 5818, height: 1164 });
});

test.each([
  ["image/webp", "RIFF....WEBPVP8X\x01\0\0\0\x10\0", false],
  ["image/webp", "RIFF....WEBPVP8X\x01\0\0\0\x12\0", true],
  ["image/webp", "RIFF....WEBPICCP\x01\0\0\0.\0ANIM\0\0\0\0", true],
  ["image/webp", "RIFF....WEBPVP8X\x01\0\0\0", false],
  ["image/png", "........\0\0\0\x01IHDR.....\0\0\0\0acTL....", true],
  ["image/png", "........\x7f\0\0\0IHDRacTL....", false],
])("%s %j is animated: %s", (type, bytes, expected) => {
  expect(isAnimatedImage(new TextEncoder().encode(bytes).buffer, type)).toBe(expected);
});
