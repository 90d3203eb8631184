import { expect, test } from "vitest";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { PeerStatus } from "../../records/status.ts";
import { applyServiceSenderLabels } from "../history/presentMessages.ts";
import { chat, message, ME } from "../testing/sampleRecords.ts";
import { canSendInConversation, conversationTitle, formatMessageSender, headerSubtitle } from "./conversationTexts.ts";
import { dmPresenceText } from "./presenceTexts.ts";

type Fields = Partial<ConversationSummary>;

test.each<[contact: string, Fields, string]>([
  ["Аня", { peer_display_name: "Анна" }, "Аня"],
  ["***1234", { peer_display_name: " Анна " }, "Анна"],
  ["", { peer_display_name: "***1234", peer_phone_hint: "+7" }, "***1234"],
  ["", { peer_phone_hint: "+7" }, "+7"],
])("a direct chat with the contact name %j and %j is called %s", (display_name, fields, title) => {
  const me = { ...ME, contacts: { anna: { contact_user_id: "anna", display_name } } };
  expect(conversationTitle(chat({ type: "dm", peer_user_id: "anna", ...fields }), me)).toBe(title);
});

test.each<[Partial<PeerStatus>, string]>([
  [{ last_seen_at: new Date(2026, 1, 28, 9, 5).toISOString() }, "был(а) вчера в 09:05"],
  [{ last_seen_at: new Date(2026, 1, 3, 9, 5).toISOString() }, "был(а) в сети 03.02.2026 в 09:05"],
  [{ last_seen_at: "never" }, "был(а) недавно"],
  [{ kind: "away", online: true, call_activity: { kind: "on_call", revision: 1 } }, "отошёл"],
  [{ kind: "vacation", online: true }, "в отпуске · онлайн"],
])("the presence %j reads %s on the first of March", (fields, text) => {
  const status: PeerStatus = { user_id: "anna", kind: "available", ...fields };
  expect(dmPresenceText(chat({ type: "dm" }), status, new Date(2026, 2, 1, 0, 30))).toBe(text);
});

test.each<[Fields, boolean]>([
  [{ type: "channel" }, false],
  [{ type: "channel", role: "owner" }, true],
  [{ capabilities: { can_send: false } }, false],
  [{ type: "dm", peer_is_virtual: true, peer_virtual_available: false, capabilities: { can_send: true } }, false],
])("writing into %j: %s", (fields, allowed) => {
  expect(canSendInConversation(chat(fields))).toBe(allowed);
});

test("a customer sees the service, an operator sees the people", () => {
  const service = chat({ title: "Поддержка", space_title: "Север", service_state: { status: "open", space_id: "s" } });
  const operator = { ...ME, spaces: [{ id: "s", title: "Север" }] };
  const reply_preview = { message_id: "m0", sender_id: "oleg", sender_label: "Олег" };
  const users = [{ user_id: "oleg", display_name: "Олег", avatar_url: "/oleg.jpg" }];
  const answer = message(1, {
    sender_label: "Анна",
    sender_avatar_url: "/anna.jpg",
    sender_is_virtual: true,
    reply_preview,
    reactions: [{ emoji: "👍", count: 1, users }],
  });

  expect(JSON.stringify(applyServiceSenderLabels(service, answer, ME))).not.toMatch(
    /Анна|Олег|\.jpg|"sender_is_virtual":true/,
  );
  expect([formatMessageSender(answer, service, ME), headerSubtitle(service, ME, 21)]).toEqual([
    "Поддержка",
    "Клиентский сервис Север",
  ]);
  expect([formatMessageSender(answer, service, operator), headerSubtitle(service, operator, 21)]).toEqual([
    "Анна",
    "21 участник",
  ]);
});
