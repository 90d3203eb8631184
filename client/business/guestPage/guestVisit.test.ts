import { expect, test } from "vitest";
import { storageOver } from "../../conversations/testing/runningClient.ts";
import { guestVisitorId, publicServiceSpaceIdFromPath } from "./guestVisit.ts";

test.each([
  ["/public/spaces/a%20b/further", "a b"],
  ["/public/spaces/%E0%A4%A", ""],
  ["/public/spaces/", ""],
  ["/elsewhere/a", ""],
])("the address %s names the space %j", (path, spaceId) => {
  expect(publicServiceSpaceIdFromPath(path)).toBe(spaceId);
});

test("a space knows its guest again, and no other space does", () => {
  const storage = storageOver(new Map()) as Storage;
  const first = guestVisitorId("a", storage);
  expect([guestVisitorId("a", storage), guestVisitorId("b", storage) === first]).toEqual([first, false]);
});
