/*
 * Checks the order, the search and the rights of space members by calling the pure functions of
 * memberRules on a few made-up people.
 */
import { expect, test } from "vitest";
import type { SpaceMember, SpaceRole } from "../../records/space.ts";
import { byRoleAndName, matching, memberWords, rightsOverSpaceMember, spaceMemberName } from "./memberRules.ts";

function member(user_id: string, role: SpaceRole, user: Partial<SpaceMember["user"]> = {}): SpaceMember {
  return { user_id, role, user: { user_id, ...user } };
}

test("members stand by role, then by name, and are not found by their digits", () => {
  const people = [
    member("a", "member", { display_name: "Жанна", phone_last4: "0142" }),
    member("b", "member", { first_name: "ёлка", last_name: "Ким" }),
    member("c", "admin", { display_name: "Яна", last_name: "Ким" }),
    member("d", "owner", { display_name: "Ян" }),
  ];
  const ids = (found: readonly SpaceMember[]) => found.map(({ user_id }) => user_id).join("");
  // Rank decides first, so d and c lead. Between the two members ё sorts before ж under the
  // Russian collator, although its code point is the higher one, so b precedes a.
  expect(ids(byRoleAndName(people, spaceMemberName))).toBe("dcba");
  // The query is trimmed and folded before it meets the surnames, and the hits keep the order of
  // the input.
  expect(ids(matching(people, " КИМ ", memberWords))).toBe("bc");
  // These digits stand in phone_last4, which memberWords does not hand to the search.
  expect(ids(matching(people, "0142", memberWords))).toBe("");
});

// Viewer's role, subject, expected rights. The viewer's id is "me", so the fourth row is an
// administrator acting on themselves.
test.each([
  ["owner", member("x", "admin"), { changeRole: true, remove: true }],
  ["admin", member("x", "admin"), { changeRole: false, remove: true }],
  ["admin", member("x", "owner"), { changeRole: false, remove: false }],
  ["admin", member("me", "admin"), { changeRole: false, remove: false }],
  ["member", member("x", "member"), { changeRole: false, remove: false }],
] as const)("what a(n) %s may do to %j", (role, subject, rights) => {
  expect(rightsOverSpaceMember(subject, { userId: "me", role })).toEqual(rights);
});
