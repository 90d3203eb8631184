import { describe, expect, test } from "vitest";
import { message, messages } from "../../conversations/testing/sampleRecords.ts";
import type { Message } from "../../records/message.ts";
import { MessageMarkdownCache } from "../../content/markdown/messageMarkdown.ts";
import { findUnreadAnchor, remainingUnreadIds } from "../reading/unreadMessages.ts";
import { regroup } from "./rowBlocksRules.ts";
import { fitTailWindow, growTailWindow, tailStart, unopenedTail } from "./tailWindowRules.ts";
import { Timeline } from "./Timeline.ts";
import { buildMessageTimelineRows } from "./timelineRowsRules.ts";

const options = { currentUserId: "me", dividerId: "", formatMessageSender: () => "Анна" };
const own = (number: number) => message(number, { sender_id: "me" });

describe("rows", () => {
  test.each([
    ["299 seconds apart", [message(0), message(299)], "first+name last"],
    ["300 seconds apart", [message(0), message(300)], "single+name single+name+break"],
    ["a run, then an own message", [...messages(1, 3), own(4)], "first+name middle last single+break"],
  ])("%s", (_, window, expected) => {
    const rows = buildMessageTimelineRows(window, options);
    const told = rows.map((row) => `${row.position}${row.showSender ? "+name" : ""}${row.breakBefore ? "+break" : ""}`);
    expect(told.join(" ")).toBe(expected);
  });

  test("midnight starts a day but does not break a run", () => {
    const times = [new Date(2025, 2, 5, 23, 59), new Date(2025, 2, 6, 0, 1), new Date(2025, 2, 6, 0, 2)];
    const window = times.map((time, index) => message(index, { created_at: time.toISOString() }));
    const rows = buildMessageTimelineRows(window, options).map((row) => [row.dayLabel, row.position]);
    expect(rows).toEqual([
      ["5 марта 2025", "first"],
      ["6 марта 2025", "middle"],
      ["", "last"],
    ]);
  });

  test("a new message changes one block and no row but its own", () => {
    const timeline = new Timeline(new MessageMarkdownCache());
    const window = messages(1, 60);
    const blocksOf = (shown: Message[]) => timeline.chaptersOf(shown, 0, options).flatMap((chapter) => chapter.rows);
    const before = blocksOf(window);
    const after = blocksOf([...window, own(61)]);
    expect(after.filter((block) => !before.includes(block))).toHaveLength(1);
    const heldRows = before.flatMap((block) => block.rows);
    expect(after.flatMap((block) => block.rows).filter((row) => !heldRows.includes(row))).toHaveLength(1);
  });

  test("a reply's small picture comes with the page that holds its target, and goes with the target", () => {
    const timeline = new Timeline(new MessageMarkdownCache());
    const [first, photo] = [message(1), message(2, { gif: { url: "/cat.gif" } as Message["gif"] })];
    const reply = message(4, { reply_to_message_id: photo.id, reply_preview: { message_id: photo.id } });
    const pictureIn = (window: Message[]) =>
      timeline.chaptersOf(window, 0, options).at(-1)?.rows.at(-1)?.rows.at(-1)?.replyPreview?.withFiles;
    const windows = [[reply], [first, photo, reply], [first, reply]];
    expect(windows.map(pictureIn)).toEqual([undefined, photo, undefined]);
  });

  test("history that grows upwards page by page fills its chapters, and no block changes its chapter", () => {
    const timeline = new Timeline(new MessageMarkdownCache());
    const window = messages(1, 1200);
    const homes = new Map<number, number>();
    for (let start = 1100; start >= 0; start -= 100) {
      for (const { key, rows: blocks } of timeline.chaptersOf(window, start, options)) {
        for (const block of blocks) expect(homes.get(block.key) ?? key).toBe(key);
        for (const block of blocks) homes.set(block.key, key);
      }
    }
    expect(new Set(homes.values()).size).toBe(3);
  });
});

test.each([
  ["appended", "abcdefg", "0:abc 1:def 2:g"],
  ["prepended", "wxyzabcde", "2:wxy 3:z 0:abc 1:de"],
  ["arrived late", "abxcde", "0:abxc 1:de"],
  ["removed", "bde", "0:b 1:de"],
  ["sorted anew", "acdeb", "0:ac 1:deb"],
])("a row keeps its block when others are %s", (_, keys, expected) => {
  const rows = (text: string) => Array.from(text, (key) => ({ key }));
  const blocks = regroup(regroup([], rows("abcde"), 3), rows(keys), 3);
  expect(blocks.map((block) => `${block.key}:${block.rows.map((row) => row.key).join("")}`).join(" ")).toBe(expected);
});

test("the tail is cut back only while following, grows by steps, and reaches a target", () => {
  const needs = { size: 12, following: true, targetId: "" };
  const opened = fitTailWindow(unopenedTail, messages(1, 300), needs);
  const rendered = (window: Message[], tail = opened, change = {}) =>
    window.length - tailStart(fitTailWindow(tail, window, { ...needs, ...change }), window);

  expect(rendered(messages(1, 312))).toBe(24);
  expect(rendered(messages(1, 313))).toBe(12);
  expect(rendered(messages(1, 313), opened, { following: false })).toBe(25);
  expect(rendered(messages(1, 313), growTailWindow(opened, messages(1, 300)))).toBe(125);
  expect(rendered(messages(1, 300), opened, { targetId: "m201" })).toBe(112);
  expect(rendered(messages(1, 50))).toBe(12);
  // A long answer fills several rows.
  const answers = messages(1, 50).map((one) => ({ ...one, body: "слово ".repeat(200) }));
  expect(rendered(answers, unopenedTail)).toBe(2);
});

test("the unread part holds only confirmed messages of others, and is counted back when its start is not loaded", () => {
  const window = [...messages(1, 3), own(4), message(5), message(6, { id: "stream:s" })];
  const facts = { messages: window, currentUserId: "me", unreadCount: 3, oldestUnreadMessageId: "m0" };
  expect([findUnreadAnchor(facts, false), findUnreadAnchor({ ...facts, messages: window.slice(0, 5) }, true)]).toEqual([
    "",
    "m2",
  ]);
  expect(remainingUnreadIds(facts, "m2", "")).toEqual(["m2", "m3", "m5"]);
  expect(remainingUnreadIds(facts, "m2", "m4")).toEqual(["m5"]);
  expect(remainingUnreadIds(facts, "deleted", "m3")).toEqual(["m5"]);
  expect(remainingUnreadIds(facts, "", "")).toEqual([]);
});

test("rows that are kept from one change to the next are those that a fresh timeline would make", () => {
  const rowsOf = (timeline: Timeline, window: readonly Message[]) =>
    timeline
      .chaptersOf(window, 3, options)
      .flatMap((chapter) => chapter.rows)
      .flatMap((block) => block.rows.map(({ row }) => row));
  const kept = new Timeline(new MessageMarkdownCache());
  const changes: ((window: Message[]) => Message[])[] = [
    (window) => window,
    (window) => [...window, message(81)],
    (window) => window.slice(0, -1),
    // The first row of a block, then the last of one.
    (window) => window.with(53, own(54)),
    (window) => window.toSpliced(27, 1),
    (window) => window.toSpliced(3, 1),
  ];
  let window = messages(1, 80);
  for (const change of changes) {
    window = change(window);
    expect(rowsOf(kept, window)).toEqual(rowsOf(new Timeline(new MessageMarkdownCache()), window));
  }
});
