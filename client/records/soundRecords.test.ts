import { expect, test } from "vitest";
import type { ConversationSummary } from "./conversation.ts";
import { soundConversation, soundMessages, soundStatuses } from "./soundRecords.ts";

const SOUND = { id: "m1", conversation_id: "c1", created_at: "2026-01-01T10:00:00Z", sender_id: "u1", body: "а" };
const FILE = { id: "f1", filename: "а", mime_type: "audio/x-new", url: "/f1" };
const HEAVY = { ...FILE, mime_type: "image/gif", width: 4000, height: 4000 };
const DRAWING = { ...FILE, mime_type: "image/svg+xml" };
const LIKE = { emoji: "👍", count: 1, from_the_future: [null] };

test.each([
  [{ body: 5 }, { body: "" }],
  [{ body: null }, { body: "" }],
  [{ attachments: [{ ...FILE, kind: "audio" }] }, { attachments: [{ ...FILE, kind: "file" }] }],
  [{ attachments: [{ ...HEAVY, kind: "image" }] }, { attachments: [{ ...HEAVY, kind: "file" }] }],
  [{ attachments: [{ ...DRAWING, kind: "image" }] }, { attachments: [{ ...DRAWING, kind: "file" }] }],
  [{ reactions: [null, LIKE, { emoji: {}, count: 1 }] }, { reactions: [LIKE] }],
  [{ reactions: [{ ...LIKE, users: [7] }] }, { reactions: [{ ...LIKE, users: [] }] }],
  [
    { mentions: [null], attachments: "нет", parts: [null, { type: "text", text: 5 }] },
    { mentions: [], parts: [{ type: "text" }] },
  ],
  [
    { poll: { question: {}, options: [null, { id: "a", text: [] }] } },
    { poll: { question: "", options: [{ id: "a", text: "" }] } },
  ],
  [{ poll: { question: "Когда?", options: 5 } }, {}],
  [{ reply_preview: { message_id: "m0", body: [] }, sender_label: {} }, { reply_preview: { message_id: "m0" } }],
])("a message with %j keeps what can be used, and all that is unknown", (broken, mended) => {
  expect(soundMessages([null, { ...SOUND, new_field: 1, ...broken }])).toEqual([{ ...SOUND, new_field: 1, ...mended }]);
});

test("a sound record stays the same object, and a null that clears something stays", () => {
  const message = { ...SOUND, edited_at: null, reactions: [LIKE] };
  expect(soundMessages([message])[0]).toBe(message);

  const chat = { id: "c1", type: "dm", last_message_id: null };
  const broken = {
    ...chat,
    last_message_preview: 5,
    peer_user_id: 5,
    pinned_messages: [null],
  } as unknown as ConversationSummary;
  expect(soundConversation(broken)).toEqual({ ...chat, pinned_messages: [] });
});

test("a status keeps what can be used", () => {
  const status = { user_id: "u1", kind: "away", status_revision: 3 };
  expect(soundStatuses([status, { ...status, message: {}, expires_at: 5 }, null])).toEqual([status, status]);
});
