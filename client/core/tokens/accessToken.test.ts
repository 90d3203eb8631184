import { expect, test } from "vitest";
import { tokenOf } from "../testing/stubServer.ts";
import { readTokenExpiry, isSameSession } from "./accessToken.ts";

test.each([
  ["a rotated token", tokenOf("anna"), tokenOf("anna", 2), true],
  ["another sign-in of the same user", tokenOf("anna"), tokenOf("anna", 2, "other"), false],
  ["another user with the same session id", tokenOf("anna", 1, "s"), tokenOf("boris", 1, "s"), false],
  ["tokens that name no session", tokenOf("anna", 1, " "), tokenOf("anna", 2, " "), false],
  ["an opaque token itself", "opaque", "opaque", true],
  ["two unreadable tokens", "a.%.c", "a.%.d", false],
  ["no token", "", "", false],
])("same session: %s", (_, held, offered, expected) => {
  expect(isSameSession({ accessToken: held, user: { id: "anna" } }, offered)).toBe(expected);
});

test("the expiry is read from the URL-safe alphabet, and only as a number", () => {
  const tokenWith = (claims: object) => `e30.${Buffer.from(JSON.stringify(claims)).toString("base64url")}.signature`;
  expect(readTokenExpiry(tokenWith({ name: "Юля ???>>>", exp: 1700 }))).toBe(1_700_000);
  expect(readTokenExpiry(tokenWith({ exp: "1700" }))).toBeUndefined();
});
