import { expect, test } from "vitest";
import { ME } from "../../conversations/testing/sampleRecords.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { forwardPickerEntries, matchingEntries } from "./forwardPickerEntries.ts";

const me = { ...ME, spaces: [{ id: "bank", title: "Северный банк" }] };
const chats = [
  { id: "client", type: "group", title: "Зоя", service_state: { status: "open", space_id: "bank" } },
  { id: "open", type: "group", title: "Открытый" },
  { id: "link", type: "group", title: "Ссылка на открытый", open_conversation_id: "open" },
  { id: "news", type: "channel", title: "Только читать", capabilities: { can_send: false } },
  { id: "launch7", type: "group", title: "Запуск", space_id: "bank", space_title: "Северный банк" },
  { id: "marina", type: "dm", peer_display_name: "Марина", peer_phone_hint: "***7001" },
  { id: "own", type: "saved" },
] as ConversationSummary[];

test.each([
  ["", ["own", "launch7", "marina", "client"]],
  [" SAVED ", ["own"]],
  ["северный", ["launch7"]],
  ["7", ["marina"]],
  ["launch7", ["launch7"]],
  ["читать", []],
])("a search for %j offers %j", (search, ids) => {
  const found = matchingEntries(forwardPickerEntries(chats, "open", me), search);
  expect(found.map(({ chat }) => chat.id)).toEqual(ids);
});
