import { expect, onTestFinished, test, vi } from "vitest";
import { applyStoredOrder, readRailOrderState } from "../../conversations/folders/railArrangement.ts";
import { moveKeyInOrder, reorderRailItem, type RailDragItem } from "./railDragging.ts";

const NO_ORDER = { items: [], spaces: [], folders: [], spaceFoldersBySpace: {} };

test.each([
  ["a", "b", "after", "bac"],
  ["a", "b", "before", "abc"],
  ["c", "a", "before", "cab"],
  ["b", "b", "after", "abc"],
  ["a", "x", "after", "abc"],
] as const)("%s dropped on %s, %s it, gives %s", (moved, target, placement, expected) => {
  expect(moveKeyInOrder([..."abc"], moved, target, placement).join("")).toBe(expected);
});

test("the expanded rail orders the ids of one group and leaves the other orders alone", () => {
  const folder = (id: string): RailDragItem => ({ kind: "folder", id, key: `folder:${id}`, scope: "personal-folders" });
  const shown: RailDragItem[] = [{ kind: "space", id: "s", key: "space:s", scope: "spaces" }, folder("a"), folder("b")];
  const order = { ...NO_ORDER, items: ["folder:a"] };
  expect(reorderRailItem(order, shown, folder("a"), { item: folder("b"), placement: "after" })).toEqual({
    ...order,
    folders: ["b", "a"],
  });
});

test("a damaged stored order keeps what is sound; new entries follow the stored ones", () => {
  onTestFinished(() => void vi.unstubAllGlobals());
  vi.stubGlobal("localStorage", { getItem: () => JSON.stringify({ items: ["c", 7, " ", "gone", "a"], spaces: "s" }) });
  const order = readRailOrderState("me");
  expect(order).toEqual({ ...NO_ORDER, items: ["c", "gone", "a"] });
  expect(applyStoredOrder([..."abcd"], order.items, String).join("")).toBe("cabd");
});
