/*
 * Checks the rules of the conversation list on plain records, without a server or a rendered
 * sidebar: merging two copies of a chat, counting messages, applying a late answer, and deriving
 * the sidebar and its counters. The tables name just the fields a case is about; the sample
 * helpers supply the rest, and toMatchObject leaves unnamed fields unchecked. The last two tests
 * hold the stepwise path to the full one: the results have to agree over random changes, and one
 * change has to touch few entries.
 */
import { describe, expect, test } from "vitest";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { Message } from "../../records/message.ts";
import { at, chat, idsOf, message, unsent, ME } from "../testing/sampleRecords.ts";
import { withIncomingMessage, withOwnMessage } from "./lastMessageRules.ts";
import { emptyListIndex, withEntries, withEntry } from "./listIndexRules.ts";
import { mergeFetchedList } from "./listJournal.ts";
import { followList, unreadSums, visibleConversations } from "./listProjectionsRules.ts";
import type { SidebarSelection } from "./sidebarFilterRules.ts";
import { mergeConversationSummary } from "./summaryMerge.ts";

type Fields = Partial<ConversationSummary>;

describe("merging a copy of a chat", () => {
  test.each<[string, held: Fields, update: Fields, result: Fields]>([
    [
      "a read position that is a microsecond behind is ignored",
      { read_at: "2026-03-01T10:00:00.000002Z", unread_count: 0 },
      { read_at: "2026-03-01T10:00:00.000001Z", unread_count: 4, title: "Новое" },
      { unread_count: 0, title: "Новое" },
    ],
    [
      "an equal read position is taken",
      { read_at: at(1), unread_count: 0 },
      { read_at: at(1), unread_count: 4 },
      { unread_count: 4 },
    ],
    [
      "a converted group stays a channel",
      { type: "channel", channel: { converted_from_group: true }, capabilities: { can_send: false } },
      { type: "group", capabilities: { can_send: true } },
      { type: "channel", capabilities: { can_send: false } },
    ],
    [
      "older channel settings lose, with their rights",
      { channel: { revision: 2 }, capabilities: { can_send: false } },
      { channel: { revision: 1 }, capabilities: { can_send: true } },
      { channel: { revision: 2 }, capabilities: { can_send: false } },
    ],
    [
      "an older title of a branch loses",
      { title: "Второе", discussion: { title_revision: 2 } },
      { title: "Первое", discussion: {} },
      { title: "Второе" },
    ],
    [
      "null clears the last message, but neither pins nor the activity time",
      { last_message_id: "m1", last_activity_at: at(1), pinned_messages: [{ message_id: "m1" }] },
      { last_message_id: null, last_activity_at: null, pinned_messages: null },
      { last_message_id: null, last_activity_at: at(1), pinned_messages: [{ message_id: "m1" }] },
    ],
  ])("%s", (_, held, update, result) => {
    expect(mergeConversationSummary(chat(held), chat(update))).toMatchObject(result);
  });
});

describe("the last message of an entry", () => {
  // Everything up to message 5 is read, so message 6 is the first that can count as unread. Each
  // row lays its fields over this entry.
  const entry = chat({ last_message_id: "m5", last_message_at: at(5), read_at: at(5), unread_count: 0 });
  const mentions = [{ user_id: "me", start: 0, end: 1, label: "Я" }];

  test.each<[string, Fields, Message, Fields]>([
    ["the first unread one is the boundary", {}, message(6), { unread_count: 1, oldest_unread_message_id: "m6" }],
    [
      "a later one is not",
      { unread_count: 1, oldest_unread_message_id: "m5" },
      message(6, { mentions }),
      { unread_count: 2, oldest_unread_message_id: "m5", unread_mentions_count: 1, last_activity_at: at(6) },
    ],
    ["an older one changes nothing", { read_at: null }, message(4), { unread_count: 0, last_message_id: "m5" }],
    ["one that is counted is not counted again", { read_at: at(4), unread_count: 1 }, message(5), { unread_count: 1 }],
    ["one read elsewhere is not unread", { read_at: at(6) }, message(6), { unread_count: 0, last_message_id: "m6" }],
    ["an imported one is not unread", {}, message(6, { imported_from_provider: "archive" }), { unread_count: 0 }],
    [
      "an unsent message from a clock that runs ahead hides nothing",
      { last_message_id: "local-r9", last_message_at: at(9) },
      message(6),
      { unread_count: 1, last_message_id: "m6" },
    ],
  ])("incoming: %s", (_, fields, incoming, result) => {
    expect(withIncomingMessage({ ...entry, ...fields }, incoming, "me")).toMatchObject(result);
  });

  test("a confirmation brings the server's time, but never covers a quicker reply", () => {
    // The unsent message is made with 60, far ahead of the server's 6. The shared request id r60
    // ties the confirmation to it, so the later time gives way to at(6).
    const sending = withOwnMessage(entry, unsent(60), "me");
    const confirmed = message(6, { sender_id: "me", client_request_id: "r60" });
    expect(withOwnMessage(sending, confirmed, "me")).toMatchObject({ last_message_id: "m6", last_activity_at: at(6) });
    // Message 7 arrives before the confirmation of 6 and has to stay the last message.
    const answered = withIncomingMessage(sending, message(7), "me");
    expect(withOwnMessage(answered, confirmed, "me").last_message_id).toBe("m7");
  });
});

test("a fetched list doesn't undo what happened while it was on its way", () => {
  const last = (number: number) => ({ last_message_id: `m${number}`, last_message_at: at(number) });
  // `stale` is neither in the answer nor among the changes, so it has to go. `joined` is missing
  // from the answer too, but its change keeps it.
  const held = [
    chat({ id: "behind", ...last(5), unread_count: 1 }),
    chat({ id: "counted", ...last(5), unread_count: 1 }),
    chat({ id: "deleted", ...last(1), unread_count: 1, muted: true }),
    chat({ id: "joined" }),
    chat({ id: "stale" }),
  ];
  // `left` is in the answer but no longer held, and its change has no replay, so it must not come
  // back.
  const fetched = [
    chat({ id: "behind", ...last(4), unread_count: 4, title: "Новое" }),
    chat({ id: "counted", ...last(5), unread_count: 5 }),
    chat({ id: "deleted", ...last(2), unread_count: 2, muted: false }),
    chat({ id: "left" }),
  ];
  const replay = (entry: ConversationSummary) => withIncomingMessage(entry, message(5), "me");
  const changes = [
    { id: "behind", replay },
    { id: "counted", replay },
    { id: "deleted" },
    { id: "joined" },
    { id: "left" },
  ];
  // For `behind` the answer ends at m4 with 4 unread, and replaying message 5 makes 5. For
  // `counted` the answer already includes m5, so the replay adds nothing. `deleted` has no replay,
  // so the held copy's values win. Entries come in the answer's order, with `joined` appended.
  expect(mergeFetchedList(fetched, new Map(held.map((entry) => [entry.id, entry])), changes)).toMatchObject([
    { id: "behind", last_message_id: "m5", unread_count: 5, title: "Новое" },
    { id: "counted", unread_count: 5 },
    { id: "deleted", last_message_id: "m1", unread_count: 1, muted: true },
    { id: "joined" },
  ]);
});

describe("what the sidebar shows", () => {
  const ALL: SidebarSelection = { filter: "all", scope: null, query: "" };
  const pinned = (second: number): Fields => ({ pin_state: [{ scope_type: "all", pinned_at: at(second) }] });
  // Apart from `link`, the unread counts are distinct powers of two, so a sum tells which chats
  // went into it. Counting the mirror as well would turn the total of 29 into 30.
  const entries = [
    chat({ id: "dm", type: "dm", last_message_preview: "Привет", unread_count: 1 }),
    chat({ id: "muted", muted: true, unread_count: 2 }),
    chat({ id: "inSpace", space_id: "s", unread_count: 4, ...pinned(1) }),
    chat({ id: "branch", space_id: "s", discussion: { is_thread: true }, unread_count: 8, ...pinned(2) }),
    chat({ id: "mine", service_state: { status: "open" }, unread_count: 16 }),
    chat({ id: "theirs", service_state: { status: "open", responsible_user_id: "anna" }, unread_count: 32 }),
    chat({
      id: "link",
      type: "dm",
      space_id: "s",
      space_link_id: "l",
      space_link_kind: "target_user",
      hidden_from_space: true,
      unread_count: 1,
    }),
  ];

  // Of two pins the later comes first, so `branch` leads. Those pins belong to the scope "all", so
  // inside the space the two keep their given order. The keys of "GHBDtn" type "Привет" on a
  // Russian layout, which is the preview of `dm`.
  test.each<[Partial<SidebarSelection>, hideThreads: boolean, string[]]>([
    [{}, false, ["branch", "inSpace", "dm", "muted", "mine"]],
    [{}, true, ["inSpace", "dm", "muted", "mine"]],
    [{ filter: "threads" }, true, ["branch"]],
    [{ filter: "group" }, false, ["muted"]],
    [{ filter: "dm" }, false, ["dm"]],
    [{ scope: { kind: "space", id: "s" } }, false, ["inSpace", "branch"]],
    [{ query: " GHBDtn " }, false, ["dm"]],
  ])("%j, threads hidden: %s", (selection, hideThreadsFromChatLists, ids) => {
    const projection = visibleConversations({ ...ALL, ...selection }, { ...ME, hideThreadsFromChatLists });
    expect(idsOf(projection.build(entries))).toEqual(ids);
  });

  test("unread sums leave out muted chats, other operators' chats and mirrors", () => {
    // 29 is 1 + 4 + 8 + 16, and the space has 4 + 8. toEqual also proves that no `group` key
    // appears: the one chat there is muted and adds nothing.
    expect(unreadSums(ME).build(entries)).toEqual({
      total: 29,
      byFolder: {},
      byFilter: { all: 29, dm: 1, threads: 8 },
      bySpace: { s: 12 },
    });
  });

  test("following the list step by step gives what sorting and summing anew would", () => {
    let seed = 7;
    // The fixed seed makes each run take the same course. The first call turns 7 into 337897,
    // which with a limit of 4 gives 1. The products stay below 2^53, so they are exact.
    const random = (limit: number) => (seed = (seed * 48271) % 2147483647) % limit;
    const followVisible = followList(visibleConversations(ALL, ME));
    const followSums = followList(unreadSums(ME));
    let index = emptyListIndex();
    for (let round = 0; round < 200; round++) {
      // Every tenth burst is longer than the list remembers.
      for (let burst = round % 10 === 9 ? 300 : random(4); burst > 0; burst--) {
        const id = `c${random(30)}`;
        // Thirty ids and eight times make replacements and equal times frequent, so the order by
        // id is tested as well.
        const entry = chat({ ...entries[random(entries.length)], id, last_activity_at: at(random(8)) });
        index = withEntry(index, id, random(5) ? entry : undefined);
      }
      const sorted = withEntries(emptyListIndex(), index.byId.values()).conversations;
      expect(index.conversations).toEqual(sorted);
      expect(followVisible(index)).toEqual(visibleConversations(ALL, ME).build(sorted));
      // Not toEqual: steps leave a counter at 0 where building anew has no key.
      expect(followSums(index)).toMatchObject(unreadSums(ME).build(sorted));
    }
  });

  test("one change looks at a handful of 5,000 entries, and an unchanged answer replaces nothing", () => {
    const looked = new Set<string>();
    const plain = Array.from({ length: 5000 }, (_, n) =>
      chat({ id: `c${n}`, last_activity_at: at(n), unread_count: 1 }),
    );
    // Notes the entry's id at any property read. Set.add returns the set, which is truthy, so the
    // read goes on.
    const watched = plain.map(
      (entry) => new Proxy(entry, { get: (_, name) => looked.add(entry.id) && Reflect.get(entry, name) }),
    );
    let index = withEntries(emptyListIndex(), watched);
    // The clones are new objects with equal contents. They are made from `plain`, since
    // structuredClone refuses proxies.
    expect(withEntries(index, structuredClone(plain)) === index).toBe(true);

    const followVisible = followList(visibleConversations(ALL, ME));
    const followSums = followList(unreadSums(ME));
    // The first calls build from the whole list, so they have to come before the record is
    // cleared.
    followVisible(index);
    followSums(index);
    looked.clear();
    index = withEntry(index, "c10", chat({ id: "c10", last_activity_at: at(9000), unread_count: 2 }));
    // c10 moves from time 10 to the top, and the sum goes 5000 - 1 + 2.
    expect([followVisible(index)[0]?.id, followSums(index).total]).toEqual(["c10", 5001]);
    // The new c10 is no proxy and goes unrecorded. A pass over the list would leave about 5,000
    // ids here.
    expect(looked.size).toBeLessThan(50);
  });
});
