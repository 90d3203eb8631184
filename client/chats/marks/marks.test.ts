import { expect, test } from "vitest";
import type { PinScope } from "../../conversations/list/sidebarFilterRules.ts";
import type { PinState } from "../../records/conversation.ts";
import { defaultPinScope, findSpaceWidePin, showsPinMark } from "./pins.ts";
import { findProvider, normalizeBridgeProvider } from "./providers.tsx";

const space: PinScope = { scope_type: "space", scope_id: "north" };
const forEveryone: PinState = { pin_kind: "space_wide", ...space };

test.each<[PinState, PinScope, boolean]>([
  [{ pin_kind: "personal", scope_type: "all" }, defaultPinScope, true],
  [{ pin_kind: "personal", scope_type: "all" }, space, false],
  [{ pin_kind: "personal", scope_type: "folder", scope_id: " f " }, { scope_type: "folder", scope_id: "f" }, true],
  [forEveryone, space, true],
  [forEveryone, { ...space, scope_id: "south" }, false],
  [forEveryone, defaultPinScope, false],
])("the mark of %j in %j", (pin, scope, shown) => {
  expect(showsPinMark({ space_id: "north", pin_state: [pin] }, scope)).toBe(shown);
});

test("a space-wide pin is found from any list, but only for a chat of a space", () => {
  expect(findSpaceWidePin({ space_id: "north", pin_state: [forEveryone] })).toBe(forEveryone);
  expect(findSpaceWidePin({ pin_state: [forEveryone] }, space)).toBeUndefined();
});

test("a provider is known however it is written", () => {
  const known = [" VK-private  Messages ", "SIP", "constructor"].map(normalizeBridgeProvider).map(findProvider);
  expect(known.map((provider) => provider?.title)).toEqual(["VK", "Телефония (SIP)", undefined]);
});
