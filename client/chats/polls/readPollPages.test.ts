import { expect, test } from "vitest";
import type { Message } from "../../records/message.ts";
import { rereadPollPages } from "./readPollPages.ts";

const messagesOf = (ids: string) => [...ids].map((id) => ({ id }) as Message);

/** Two polls a page; the cursor is the last id. */
function serverWith(ids: string) {
  return async (cursor: string) => {
    const rest = cursor ? ids.slice(ids.indexOf(cursor) + 1) : ids;
    return { messages: messagesOf(rest.slice(0, 2)), next_cursor: rest.length > 2 ? rest[1] : undefined };
  };
}

test.each([
  ["one page at first", "", "987654", "98"],
  ["down to the last shown poll, under new ones", "7654", "98765432", "987654"],
  ["as deep, when that poll is gone", "8765", "98764321", "987643"],
  ["as many, when ids have no order", "1829", "41829357", "4182"],
])("a reload reads %s", async (_case, shown, stored, expected) => {
  const { messages } = await rereadPollPages(serverWith(stored), messagesOf(shown));
  expect(messages.map(({ id }) => id).join("")).toBe(expected);
});

test("a cursor that comes twice ends the reload", async () => {
  const stuck = async () => ({ messages: messagesOf("9"), next_cursor: "9" });
  await expect(rereadPollPages(stuck, messagesOf("91"))).rejects.toThrow("Не удалось обновить список опросов");
});
