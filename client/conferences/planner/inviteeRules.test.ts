import { expect, test } from "vitest";
import { normalizeInviteeEmail, parseEmailList } from "./inviteeRules.ts";

test.for([
  ["  Anna.Guseva@Bank.Example ", "anna.guseva@bank.example"],
  ["o'neil+work@bank.example", "o'neil+work@bank.example"],
  ["anna@почта.рф", "anna@xn--80a1acny.xn--p1ai"],
  [".anna@bank.example", undefined],
  ["anna.@bank.example", undefined],
  ["an..na@bank.example", undefined],
  ["anna@bank", undefined],
  ["anna@bank.example/inbox", undefined],
  ["anna@bank.example\\inbox", undefined],
  ["anna@bank.example:25", undefined],
  [`${"a".repeat(242)}@bank.example`, undefined],
] as const)("%s", ([typed, address]) => {
  expect(normalizeInviteeEmail(typed)).toBe(address);
});

test("a pasted list gives each address once, and names what is none", () => {
  expect(parseEmailList("a@b.example, c@d.example;\n A@B.example Марина")).toEqual({
    valid: ["a@b.example", "c@d.example"],
    invalid: ["Марина"],
  });
});
