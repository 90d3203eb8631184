import { expect, test } from "vitest";
import { VIEWER } from "../../conversations/testing/sampleRecords.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { forwardPickerEntries, matchingEntries } from "./forwardPickerEntries.ts";

const chats = [
  { id: "open", type: "group", title: "Открытый" },
  { id: "link", type: "group", title: "Ссылка на открытый", open_conversation_id: "open" },
  { id: "news", type: "channel", title: "Только читать", capabilities: { can_send: false } },
  { id: "launch7", type: "group", title: "Запуск", space_id: "bank", space_title: "Северный банк" },
  { id: "marina", type: "dm", peer_display_name: "Марина", peer_phone_hint: "***7001" },
  { id: "own", type: "saved" },
] as ConversationSummary[];

test.each([
  ["", ["own", "launch7", "marina"]],
  [" SAVED ", ["own"]],
  ["северный", ["launch7"]],
  ["7", ["marina"]],
  ["launch7", ["launch7"]],
  ["читать", []],
])("a search for %j offers %j", (search, ids) => {
  const found = matchingEntries(forwardPickerEntries(chats, "open", VIEWER), search);
  expect(found.map(({ chat }) => chat.id)).toEqual(ids);
});
