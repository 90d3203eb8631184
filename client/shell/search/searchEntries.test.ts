import { expect, test } from "vitest";
import { chat, ME } from "../../conversations/testing/sampleRecords.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { MessageSearchHit } from "../../records/search.ts";
import { localSearchResults, messageEntry, searchIndexOf, type FoundPeople } from "./searchEntries.ts";

const me = { ...ME, contacts: { anna: { contact_user_id: "anna", display_name: "Анна Гусева" } } };
const withAnna = chat({ id: "dm", type: "dm", peer_user_id: "anna", avatar_url: "https://example.com/anna.png" });

function search(query: string, chats: ConversationSummary[], found: Partial<FoundPeople> = {}) {
  return localSearchResults(query, searchIndexOf(chats, me), { members: [], users: [], ...found });
}

test("people stand first and once each, however many chats hold their name", () => {
  const groups = Array.from({ length: 60 }, (_, index) => chat({ id: `g${index}`, last_message_preview: "Анна, да" }));
  const results = search("анна", [withAnna, ...groups], {
    members: [{ user_id: "anna" }, { user_id: "petrova", first_name: "Анна", space_title: "Север" }],
    users: [{ user_id: "petrova" }, { user_id: "guest", phone_hint: "***0142" }],
  });
  expect(results).toHaveLength(50);
  expect(results.slice(0, 4)).toMatchObject([
    { label: "Анна Гусева", subtitle: "Контакт", opens: { conversationId: "dm" } },
    { label: "Анна", subtitle: "Участник пространства Север", opens: { userId: "petrova" } },
    { label: "***0142", opens: { userId: "guest" } },
    { key: "chat:g0", subtitle: "Анна, да" },
  ]);
});

test.each([
  ["a contact in the wrong layout", "ueCtdf", "contact:anna"],
  ["a chat in the wrong layout", "cvtnf", "chat:chat"],
  ["a chat by its description", "север", "chat:chat"],
  ["a direct chat by its last message", "обед", "contact:anna"],
])("it finds %s", (_, query, key) => {
  const chats = [chat({ title: "Смета", space_title: "Север" }), { ...withAnna, last_message_preview: "Обед?" }];
  expect(search(query, chats)).toMatchObject([{ key }]);
});

test.each([
  ["юристами", "…обсудили с юристами договор на поставку"],
  ["yf gjcnfdre", "…юристами договор на поставку"],
  ["поставку юристами", "…договор на поставку"],
])("a chat found by its last message begins it near «%s»", (query, subtitle) => {
  const last_message_preview = "Вечером обсудили с юристами договор на поставку";
  expect(search(query, [chat({ last_message_preview })])).toMatchObject([{ subtitle }]);
});

test.each([
  ["банк", ["«Банк-клиент»", "Мобильный банк", "Сбербанк", "Касса"]],
  [",fyr", ["«Банк-клиент»", "Мобильный банк", "Сбербанк", "Касса"]],
  ["банк мобил", ["Мобильный банк"]],
  ["касса северный", ["Касса"]],
  ["алёна", ["Алена Белова"]],
  ["семен", ["Семён"]],
  ["пространство", []],
  ["групповой чат", []],
])("«%s» finds the nearest names first, however many chats there are", (query, titles) => {
  const others = Array.from({ length: 60 }, (_, index) => chat({ id: `${index}`, space_title: "Северный банк" }));
  const named = ["Касса", "Сбербанк", "Мобильный банк", "Семён", "Алена Белова", "«Банк-клиент»"].map((title) =>
    chat({ id: title, title, space_title: title === "Касса" ? "Северный банк" : undefined }),
  );
  const labels = search(query, [...named, ...others]).map(({ label }) => label);
  expect(labels.filter((label) => named.some(({ id }) => id === label))).toEqual(titles);
});

test("a message names its author only where the title does not, and a comment keeps its way there", () => {
  const hit: MessageSearchHit = { message_id: "m", conversation_id: "dm", snippet: "", created_at: "" };
  const entryOf = (fields: Partial<MessageSearchHit>, listed?: ConversationSummary) =>
    messageEntry({ ...hit, ...fields }, listed, me, "own.png");
  expect(entryOf({ sender_id: "anna", sender_label: "Анна Гусева" }, withAnna).author).toBeUndefined();
  expect(entryOf({ sender_id: "me", sender_label: "Павел" }, withAnna)).toMatchObject({
    avatarSrc: "own.png",
    author: { name: "Павел", avatarSrc: "own.png" },
  });
  const discussion = { parent_conversation_id: "news", parent_message_id: "post" };
  expect(entryOf({ discussion })).toMatchObject({ label: "Комментарии", opens: { messageId: "m", discussion } });
});
