import { expect, test } from "vitest";
import { voiceNotes } from "../../composer/voice/voiceNotes.ts";
import { chat, message, unsent } from "../../conversations/testing/sampleRecords.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { offeredCommands, soleLinkOf } from "./messageCommands.ts";
import type { MessageFacts } from "./messageFacts.ts";

const FACTS: MessageFacts = {
  activeConversation: chat(),
  threadConversationId: "chat",
  currentUserId: "me",
  assetToken: "",
  canDeleteMessagesForEveryone: false,
  composerEnabled: true,
  messageId: "m1",
  message: message(1),
  selectedText: "",
};

function commands(facts: MessageFacts) {
  return offeredCommands(facts).flatMap((group) => group.flatMap(({ entry }) => ("label" in entry ? entry : [])));
}

function labels(changes: Partial<MessageFacts>): string[] {
  const facts = { ...FACTS, ...changes };
  return commands(facts).map((command) => command.label(facts));
}

const own = (changes = {}) => ({ message: message(1, { sender_id: "me", ...changes }) });

test.each<[string, Partial<MessageFacts>, offered: string[], withheld: string[]]>([
  [
    "another's message",
    {},
    ["Ответить", "Копировать", "Закрепить", "Пожаловаться"],
    ["Редактировать", "Удалить у всех"],
  ],
  ["an own one", own(), ["Редактировать", "Удалить у всех"], ["Пожаловаться"]],
  ["an administrator", { canDeleteMessagesForEveryone: true }, ["Удалить у всех"], ["Редактировать"]],
  [
    "one that the server protects",
    own({ capabilities: { can_edit: false, can_delete: false, can_pin: false } }),
    ["Удалить у меня"],
    ["Редактировать", "Удалить у всех", "Закрепить"],
  ],
  [
    "a pinned one",
    { activeConversation: chat({ pinned_messages: [{ message_id: "m1" }] }) },
    ["Открепить"],
    ["Закрепить"],
  ],
  ["a selection", { selectedText: "общ" }, ["Копировать выделенный текст", "Цитировать"], ["Копировать"]],
  ["a reader of a channel", { composerEnabled: false, selectedText: "общ" }, ["Выбрать"], ["Ответить", "Цитировать"]],
  [
    "one that has left the thread",
    { message: undefined },
    ["Ответить", "Закрепить", "Переслать", "Пометить непрочитанным", "Выбрать", "Удалить у меня"],
    ["Копировать", "Пожаловаться"],
  ],
])("the menu for %s", (_, facts, offered, withheld) => {
  expect(labels(facts).filter((label) => [...offered, ...withheld].includes(label))).toEqual(offered);
});

test("a failed message offers nothing that needs the server to know it", () => {
  expect(labels({ message: unsent(1, "failed") })).toEqual(["Повторить", "Копировать", "Удалить у меня"]);
});

test("a recording stands in the field's place, so nothing is quoted there", () => {
  const app = createAppRuntime([]);
  const facts = { ...FACTS, selectedText: "общ" };
  const quote = commands(facts).find((command) => command.label(facts) === "Цитировать");
  expect(quote?.isDisabled?.(app, facts)).toBe(false);
  app.slice(voiceNotes).set({ conversationId: "chat" });
  expect(quote?.isDisabled?.(app, facts)).toBe(true);
});

test.each([
  ["См. https://a.ru/x.", "https://a.ru/x"],
  ["[https://a.ru/x](https://a.ru/x), https://a.ru/x", "https://a.ru/x"],
  ["(https://a.ru/Мир_(карта))", "https://a.ru/Мир_(карта)"],
  ["<https://a.ru/?a*b*c&f[id]=1>", "https://a.ru/?a*b*c&f[id]=1"],
  ["`curl https://a.ru/x` или **https://a.ru/x**", "https://a.ru/x"],
  ["https://a.ru и https://b.ru", ""],
  ["https://a.ru, раньше www.b.ru", "https://a.ru"],
])("the link to copy from %j", (body, expected) => {
  expect(soleLinkOf(message(1, { body }))).toBe(expected);
});
