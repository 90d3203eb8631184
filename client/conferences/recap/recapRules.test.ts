import { expect, test } from "vitest";
import type { MeetingRecap, RecapTopic } from "../../records/recap.ts";
import { readRecap } from "./readRecap.ts";
import { RecapIndex } from "./RecapIndex.ts";
import { formatMinutesSeconds, formatRecapDate, recapCompletenessNotice } from "./recapTexts.ts";

const turn = (id: string, start_seconds?: number) => ({ id, speaker: "Анна", text: id, start_seconds });
const item = (...turn_ids: string[]) => ({ id: turn_ids.join(), kind: "decision", text: "", turn_ids });
const topic = (id: string, items: RecapTopic["items"], ...ranges: [string, string][]): RecapTopic => ({
  id,
  title: id,
  items,
  ranges: ranges.map(([first, last]) => ({ first, last })),
});

function recap(topics: RecapTopic[], flags: Partial<MeetingRecap["recap"]> = {}): MeetingRecap {
  return {
    version: 1,
    revision: "1",
    title: "Статус",
    date: "2026-05-14",
    // "c" was spoken over "b", and nobody knows when "d" was.
    turns: [turn("a", 0), turn("b", 10), turn("c", 8), turn("d"), turn("e", 20)],
    participants: [],
    recap: { overview: "", topics, ...flags },
  };
}

test("a moment finds its turn, and a turn the first topic whose stretch holds it", () => {
  const index = new RecapIndex(recap([topic("цифры", [], ["a", "c"], ["e", "gone"]), topic("сроки", [], ["c", "e"])]));
  const at = (seconds: number) => index.turnAt(seconds)?.id;
  expect([at(-1), at(0), at(7), at(8), at(10), at(19), at(99)]).toEqual([undefined, "a", "a", "c", "c", "c", "e"]);
  expect(["a", "c", "d", "e", "gone"].map((id) => index.topicOf(id)?.id)).toEqual([
    "цифры",
    "цифры",
    "сроки",
    "сроки",
    undefined,
  ]);
});

test("a topic without stretches begins at the earliest turn that it names", () => {
  const index = new RecapIndex(recap([]));
  expect(index.rangesOf(topic("", [item("e", "gone"), item("b")]))).toEqual([{ first: "b", last: "b" }]);
  expect(index.rangesOf(topic("", [item("gone")]))).toEqual([]);
});

test.each([
  ["all is linked", recap([topic("", [item("a", "e")])]), ""],
  ["an item names a lost turn", recap([topic("", [item("a", "gone")])]), "Некоторые ссылки"],
  ["an item names none", recap([topic("", [item()])]), "Некоторые ссылки"],
  ["the server says that some are missing", recap([], { sources_incomplete: true }), "Некоторые ссылки"],
  ["the summary has gaps", recap([], { incomplete: true }), "В сводке могут отсутствовать"],
])("the notice when %s", (_, doc, expected) => {
  expect(recapCompletenessNotice(doc).slice(0, expected.length || undefined)).toBe(expected);
});

test("what the server sends is read as far as it can be shown", () => {
  const sound = recap([topic("a", [item("a")])]);
  expect(readRecap({ ...sound, recap: { ...sound.recap, topics: [{ id: "a" }, null] } })?.recap.topics).toEqual([
    { id: "a", title: "", items: [], ranges: [] },
  ]);
  // A profile belongs to the name at its place, so neither list may lose one.
  expect(readRecap({ ...sound, participants: [7, "Анна"] })?.participants).toEqual(["", "Анна"]);
  for (const broken of [null, "", { ...sound, version: 2 }, { ...sound, revision: 1 }, { ...sound, turns: {} }]) {
    expect(readRecap(broken)).toBeNull();
  }
});

test("times and dates", () => {
  expect([0, 74.9, 4445].map(formatMinutesSeconds)).toEqual(["00:00", "01:14", "74:05"]);
  expect(["2026-05-14", "2026-05-14T15:01", "вчера", ""].map(formatRecapDate)).toEqual([
    "14 мая 2026 г.",
    "14 мая 2026 г. в 15:01",
    "вчера",
    "",
  ]);
});
