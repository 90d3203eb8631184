import { expect, test } from "vitest";
import { plural } from "./plural.ts";

test.each([
  ["чат", [1, 21, 101]],
  ["чата", [2, 4, 22, 1.5]],
  ["чатов", [0, 5, 11, 14, 20, 112]],
])("%s", (form, counts) => {
  for (const count of counts) expect(plural(count, ["чат", "чата", "чатов"]), String(count)).toBe(form);
});
