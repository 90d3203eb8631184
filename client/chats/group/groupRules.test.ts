import { expect, test } from "vitest";
import type { ConversationSummary, GroupMember } from "../../records/conversation.ts";
import { rightsOverMember } from "./groupRights.ts";
import { membersByName, membersMatching } from "./page/memberOrder.ts";

const PUBLIC = { space_id: "space", space_group_visibility: "public" };

test.each<[string, Partial<ConversationSummary>, Partial<GroupMember>, changeRole: boolean, remove: boolean]>([
  ["without capabilities the role decides", { role: "admin" }, {}, true, true],
  ["a capability beats the role", { role: "admin", capabilities: { can_manage: false } }, {}, false, false],
  ["nothing is done to the owner", { role: "admin" }, { role: "owner" }, false, false],
  ["nor to oneself", { role: "admin" }, { user_id: "me", role: "admin" }, false, false],
  ["an outsider is never promoted", { role: "owner" }, { is_external: true }, false, true],
  ["but may be demoted", { role: "owner" }, { is_external: true, role: "admin" }, true, true],
  ["a public group keeps its people", { role: "owner", ...PUBLIC }, {}, true, false],
  [
    "but not its agents",
    { ...PUBLIC, group_capabilities: { can_delete_for_all: true } },
    { is_virtual: true },
    false,
    true,
  ],
])("%s", (_, chat, member, changeRole, remove) => {
  const rights = rightsOverMember({ id: "chat", type: "group", ...chat }, { user_id: "other", ...member }, "me");
  expect(rights).toEqual({ changeRole, remove });
});

function idsInOrder(members: readonly GroupMember[]) {
  const sorted = membersByName(members);
  return Array.from({ length: sorted.length }, (_, index) => sorted.at(index)?.user_id);
}

test("members are ordered without regard to case, and are found by name or number", () => {
  const members = [
    { user_id: "d", display_name: "Яна", phone_hint: "***0143" },
    { user_id: "c", display_name: "Анна" },
    { user_id: "b", display_name: " анна" },
    { user_id: "a", display_name: "Ёлкин" },
  ];
  expect(idsInOrder(members)).toEqual(["b", "c", "a", "d"]);
  expect(idsInOrder(membersMatching(members, " АН "))).toEqual(["b", "c"]);
  expect(idsInOrder(membersMatching(members, "014"))).toEqual(["d"]);
});

test("in a large group the first screen and the rest make one order, with numbers by their value", () => {
  const ids = Array.from({ length: 500 }, (_, index) => String(index));
  const shuffled = ids.map((_, index) => String((index * 313 + 77) % ids.length));
  for (const given of [shuffled, ids.toReversed()]) {
    expect(idsInOrder(given.map((id) => ({ user_id: id, display_name: `Касса ${id}` })))).toEqual(ids);
  }
});
