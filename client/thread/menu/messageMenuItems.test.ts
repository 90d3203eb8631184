import { expect, test } from "vitest";
import { chat, message, unsent } from "../../conversations/testing/sampleRecords.ts";
import { messageMenuItems, type MessageMenuFacts } from "./messageMenuItems.ts";

function items(facts: Partial<MessageMenuFacts>) {
  const usual = {
    activeConversation: chat(),
    currentUserId: "me",
    canDeleteMessagesForEveryone: false,
    composerEnabled: true,
  };
  return messageMenuItems({ ...usual, message: message(1), selectedText: "", ...facts }).flat();
}

test.each<[string, Partial<MessageMenuFacts>, string]>([
  ["another's message", {}, "reply copy copyMessageLink report deleteForMe"],
  [
    "an own one",
    { message: message(1, { sender_id: "me" }) },
    "reply copy copyMessageLink edit deleteForMe deleteForAll",
  ],
  [
    "an administrator",
    { canDeleteMessagesForEveryone: true },
    "reply copy copyMessageLink report deleteForMe deleteForAll",
  ],
  [
    "one that the server protects",
    { message: message(1, { sender_id: "me", capabilities: { can_edit: false, can_delete: false } }) },
    "reply copy copyMessageLink deleteForMe",
  ],
  ["a failed one", { message: unsent(1, "failed") }, "resend copy deleteForMe"],
  ["a selection", { selectedText: "общ" }, "reply copy copyMessageLink quote report deleteForMe"],
  ["a reader of a channel", { composerEnabled: false, selectedText: "общ" }, "copy copyMessageLink report deleteForMe"],
  ["one that has left the thread", { message: undefined }, "reply deleteForMe"],
])("the menu for %s", (_, facts, expected) => {
  expect(
    items(facts)
      .map((item) => item.action)
      .join(" "),
  ).toBe(expected);
});

test.each([
  ["См. https://a.ru/x.", "https://a.ru/x"],
  ["[https://a.ru/x](https://a.ru/x), https://a.ru/x", "https://a.ru/x"],
  ["(https://a.ru/Мир_(карта))", "https://a.ru/Мир_(карта)"],
  ["https://a.ru и https://b.ru", undefined],
])("the link to copy from %j", (body, expected) => {
  expect(items({ message: message(1, { body }) }).find((item) => item.action === "copyLink")?.text).toBe(expected);
});
