import { describe, expect, test } from "vitest";
import { ApiRequestError } from "../../core/requests/ApiRequestError.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { Message } from "../../records/message.ts";
import { withMessage } from "../messages/messageMerge.ts";
import { at, chat, idsOf, message, messages, unsent } from "../testing/sampleRecords.ts";
import { createHistoryJournal } from "./historyJournal.ts";
import { buildHistoryWindow, mergeHistoryWindow, olderPageCursor, pickCachedWindowForOpen } from "./historyWindow.ts";
import { fetchInitialHistoryWindow, type FetchPage, type HistoryIntent } from "./initialWindow.ts";
import type { WindowKind } from "./openConversation.ts";

const stretch = (list: Message[]) => ({ messages: list, cursor: olderPageCursor(list[0]) });

function windowOf(list: Message[], kind: WindowKind = "tail", targetMessageId?: string) {
  return buildHistoryWindow({
    conversationId: "chat",
    kind,
    targetMessageId,
    messages: list,
    cursor: null,
    accessedAt: 0,
  });
}

test.each<[WindowKind, string | undefined, first: number, cursor: string | undefined]>([
  ["tail", undefined, 121, "m121"],
  ["around", "m10", 1, undefined],
  ["around", "m100", 61, "m61"],
  ["around", "m195", 121, "m121"],
])("a cached %s window at %s starts at %i and keeps what is unsent", (kind, target, first, cursor) => {
  const failed = unsent(150, "failed");
  const window = windowOf(messages(1, 200).with(149, failed), kind, target);
  expect([window.messages[0]?.id, window.olderCursor?.beforeId]).toEqual([`m${first}`, cursor]);
  expect(window.messages).toContain(failed);
});

test.each<[string, Partial<ConversationSummary>, explicit: string, unknown]>([
  ["current", { last_message_id: "m3" }, "", { provisional: false }],
  [
    "holds the unread boundary",
    { unread_count: 2, oldest_unread_message_id: "m2" },
    "",
    { messageId: "m2", provisional: false },
  ],
  ["holds the linked message", { unread_count: 9 }, "m1", { messageId: "m1", provisional: false }],
  ["unread, but nobody knows from where", { last_message_id: "m3", unread_count: 1 }, "", { provisional: true }],
  ["behind", { last_message_id: "m9", read_at: at(3) }, "", { provisional: true }],
  ["behind what was read elsewhere", { last_message_id: "m9", read_at: at(9) }, "", null],
])("opening from the cache: %s", (_, fields, explicit, pick) => {
  expect(pickCachedWindowForOpen(windowOf(messages(1, 3)), chat(fields), explicit)).toEqual(pick);
});

describe("merging a fetched window", () => {
  const confirmed = message(4, { client_request_id: "r9" });
  test.each<[string, held: Message[], WindowKind, page: Message[], ids: string, cursor: string]>([
    ["older pages stay, with their cursor", messages(1, 4), "tail", messages(3, 5), "m1 m2 m3 m4 m5", "m1"],
    ["what the page no longer has goes", messages(1, 4), "tail", [message(1), message(3)], "m1 m3", "m1"],
    [
      "no gap is left",
      [...messages(1, 2), message(9), unsent(3, "failed")],
      "tail",
      messages(8, 9),
      "local-r3 m8 m9",
      "m8",
    ],
    ["both sides of a page in the middle stay", messages(1, 4), "around", messages(2, 3), "m1 m2 m3 m4", "m1"],
    ["a far jump replaces the window", messages(8, 9), "around", messages(2, 3), "m2 m3", "m2"],
    [
      "a confirmed copy replaces the unsent one",
      [message(3), unsent(9)],
      "tail",
      [message(3), confirmed],
      "m3 m4",
      "m3",
    ],
  ])("%s", (_, held, kind, page, ids, cursor) => {
    const merged = mergeHistoryWindow(stretch(held), { ...stretch(page), kind });
    expect([idsOf(merged.messages).join(" "), merged.cursor?.beforeId]).toEqual([ids, cursor]);
  });

  test("a page that brings nothing new leaves the very same list", () => {
    const held = stretch(messages(1, 3));
    expect(mergeHistoryWindow(held, { ...stretch(messages(2, 3)), kind: "tail" }).messages).toBe(held.messages);
  });
});

test.each<[string, held: Message, incoming: Message, result: Partial<Message>]>([
  [
    "the server's copy ends the upload and keeps the quote",
    { ...unsent(9), upload_progress: { loaded: 1, total: 2 }, reply_preview: { message_id: "m1" } },
    message(2, { client_request_id: "r9", delivery_status: "sent" }),
    { id: "m2", upload_progress: undefined, reply_preview: { message_id: "m1" } },
  ],
  [
    "a late failure doesn't undo a confirmation",
    message(2, { client_request_id: "r9" }),
    unsent(9, "failed"),
    { id: "m2" },
  ],
  [
    "a late answer doesn't undo a receipt",
    message(2, { delivery_status: "read" }),
    message(2, { delivery_status: "sent" }),
    { delivery_status: "read" },
  ],
  [
    "counters never go back",
    message(2, { view_count: 5, discussion: { revision: 2 } }),
    message(2, { view_count: 3, discussion: { revision: 1 }, body: "Иначе" }),
    { view_count: 5, discussion: { revision: 2 }, body: "Иначе" },
  ],
])("one message: %s", (_, held, incoming, result) => {
  expect(withMessage([held], incoming, false)).toMatchObject([result]);
});

describe("choosing the first window", () => {
  const UNREAD = { ensureUnreadBoundary: true };
  const known = (id: string) => ({ unread_count: 1, oldest_unread_message_id: id });
  test.each<
    [string, Partial<ConversationSummary>, HistoryIntent, serverUnread: string, requests: string, confirmed?: string]
  >([
    ["nothing unread", {}, UNREAD, "", "tail", undefined],
    ["a known boundary", known("m2"), UNREAD, "m2", "m2", "m2"],
    ["a deleted boundary", known("gone"), UNREAD, "", "gone tail", undefined],
    ["an unknown boundary on the plain page", { unread_count: 1 }, UNREAD, "m9", "plain", "m9"],
    ["an unknown boundary before it", { unread_count: 8 }, UNREAD, "m2", "plain m2", "m2"],
    ["only marked unread", { manually_unread: true }, UNREAD, "", "plain tail", undefined],
    ["a link to a deleted message", known("m2"), { ensureMessageId: "gone" }, "", "gone tail", undefined],
  ])("%s", async (_, fields, intent, serverUnread, requests, confirmed) => {
    const asked: string[] = [];
    const fetchPage: FetchPage = async ({ aroundMessageId: id, mode }) => {
      asked.push(id ?? (mode ? "tail" : "plain"));
      if (id === "gone") throw new ApiRequestError(404, "message_not_found", "Нет");
      return { messages: id ? messages(1, 3) : messages(8, 9), oldest_unread_message_id: serverUnread };
    };
    const window = await fetchInitialHistoryWindow(fetchPage, chat(fields), intent);
    expect([asked.join(" "), window.confirmedUnreadMessageId]).toEqual([requests, confirmed]);
  });
});

test("a read that too many changes have overtaken asks again, and replays only its own chat's", async () => {
  const journal = createHistoryJournal();
  const add = (number: number) => (held: readonly Message[]) => withMessage(held, message(number), false);
  let tries = 0;
  const { page, replayHistoryJournal } = await journal.read("chat", async () => {
    if (++tries === 1) for (let n = 0; n <= 1000; n++) journal.record("chat", add(7));
    journal.record("chat", add(2));
    journal.record("other", add(3));
    return [message(1)];
  });
  expect([tries, idsOf(replayHistoryJournal(page, true))]).toEqual([2, ["m1", "m2"]]);
});
