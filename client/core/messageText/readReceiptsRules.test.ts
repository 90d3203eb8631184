import { expect, test } from "vitest";
import type { Message } from "../../records/message.ts";
import { applyReadReceipt, applyReadReceipts } from "./readReceiptsRules.ts";

const LATER = "2026-05-14T10:00:00.5Z";

const sent = (fields: Partial<Message> = {}): Message => ({
  id: "m",
  conversation_id: "c",
  sender_id: "me",
  created_at: "2026-05-14T10:00:00Z",
  content_kind: "message",
  body: "",
  delivery_status: "sent",
  read_recipient_user_ids: ["a", "b"],
  ...fields,
});

test("a direct message is read by a receipt of the same second", () => {
  expect(applyReadReceipt(sent(), "me", { reader_user_id: "a", read_at: LATER }, false).delivery_status).toBe("read");
});

test("a receipt whose time can't be read breaks nothing", () => {
  const message = sent();
  expect(applyReadReceipt(message, "me", { reader_user_id: "a", read_at: "" }, false)).toBe(message);
});

test("a group message is read once every recipient has read it", () => {
  const read = { read_at: LATER, group: true };
  expect(applyReadReceipts(sent(), { account: "me", reads: { a: read } })).toMatchObject({
    delivery_status: "sent",
    read_by_count: 1,
    read_by_all: false,
  });
  const everyone = { account: "me", reads: { a: read, b: read } };
  expect(applyReadReceipts(sent(), everyone)).toMatchObject({
    delivery_status: "read",
    read_by_user_ids: ["a", "b"],
    read_by_all: true,
  });
  expect(applyReadReceipts(sent({ read_recipient_count: 0 }), everyone).delivery_status).toBe("sent");
});

test.each<[string, Partial<Message>, string, boolean]>([
  ["a failed message", { delivery_status: "failed" }, "a", true],
  ["another's message", { sender_id: "b" }, "a", false],
  ["the own receipt", {}, "me", false],
  ["a message written later", { created_at: "2026-05-14T10:00:00.500000001Z" }, "a", true],
  ["a reader who is no recipient", {}, "c", true],
  ["a repeated receipt", { read_by_user_ids: ["a"] }, "a", true],
])("%s leaves the very same record", (_, fields, reader_user_id, isGroup) => {
  const message = sent(fields);
  expect(applyReadReceipt(message, "me", { reader_user_id, read_at: LATER }, isGroup)).toBe(message);
});
