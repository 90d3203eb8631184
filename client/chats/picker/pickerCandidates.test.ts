import { expect, test } from "vitest";
import type { UserFacts } from "../../conversations/display/userFacts.ts";
import { matchesPickerQuery, memberPickerCandidates } from "./pickerCandidates.ts";

test("somebody known from several sides is offered once, as the space knows them", () => {
  const me = {
    userId: "me",
    accessToken: "",
    contacts: { yana: { contact_user_id: "yana", display_name: "Яна из кассы" } },
    spaces: [],
  } as Partial<UserFacts> as UserFacts;
  const member = (id: string, name: string) =>
    ({ user_id: id, role: "member", user: { user_id: id, first_name: name } }) as const;
  const candidates = memberPickerCandidates(
    {
      roster: [member("me", "Павел"), member("anna", "Анна"), member("vera", "Вера")],
      chats: [{ id: "chat", type: "dm", peer_user_id: "anna", peer_display_name: "Аня" }],
      found: [{ user_id: "yana", display_name: "Яна Белова" }, { user_id: "me" }],
      agents: [
        { virtual_user: { user_id: "vera", space_id: "s", visibility_mode: "private", lifecycle_status: "active" } },
      ],
    },
    me,
  );
  expect(candidates.map(({ label, source }) => [label, source])).toEqual([
    ["Анна", "space-member"],
    ["Вера", "space-agent"],
    ["Яна из кассы", "non-space"],
  ]);
});

test.each([
  [" ЛАРИН ", true],
  ["Ларина М.", true],
  ["kfhbyf", true],
  ["0143", true],
  ["+7 (999) 000-01-43", true],
  ["+7 (999) 000-11-43", false],
  ["Орлов", false],
])("the query %j matches: %s", (query, matches) => {
  const marina = { id: "marina", label: "Марина Ларина", subtitle: "***0143", source: "non-space" } as const;
  expect(matchesPickerQuery(query)(marina)).toBe(matches);
});
