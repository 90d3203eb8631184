import { expect, test } from "vitest";
import type { CallHistoryEntry } from "../../records/call.ts";
import type { ConferenceOccurrence } from "../../records/conferencePlan.ts";
import type { ConferenceSessionSummary } from "../../records/conferenceSession.ts";
import { callHistoryItems, passesFilter } from "./callHistoryRules.ts";
import { formatCountdown } from "./countdownRules.ts";
import { formatDurationMinutes, formatDurationSeconds } from "./sessionTexts.ts";

const at = (time: string) => `2026-05-14T${time}Z`;
const call = (call_id: string, fields: Partial<CallHistoryEntry>): CallHistoryEntry => ({
  call_id,
  kind: "audio",
  status: "ended",
  ...fields,
});
const session = (id: string, fields: Partial<ConferenceSessionSummary>): ConferenceSessionSummary => ({
  id,
  conference_id: "c",
  status: "finished",
  participant_count: 0,
  ...fields,
});
const occurrence = (id: string, fields: Partial<ConferenceOccurrence>): ConferenceOccurrence => ({
  id,
  conference_id: "c",
  planned_start_at: at("09:00"),
  status: "not_started",
  ...fields,
});

test("the history holds everything that is over, once, and newest first", () => {
  const items = callHistoryItems({
    calls: [
      call("live", { status: "active", started_at: at("12:00") }),
      call("talk", { started_at: at("10:00"), answered_at: at("10:01"), ended_at: at("10:01:30") }),
      call("missed", { kind: "video", status: "missed", started_at: at("11:00"), title: "Марина" }),
    ],
    sessions: [
      session("held", { first_joined_at: at("08:00"), ended_at: at("09:00"), participant_count: 4 }),
      session("empty", { occurrence_id: "o", started_at: at("07:00"), ended_at: at("07:30") }),
    ],
    occurrences: [occurrence("same", { session_id: "held" }), occurrence("late", {})],
  });
  expect(items.map(({ id, title, subtitle, duration }) => [id, title, subtitle, duration])).toEqual([
    ["missed", "Марина", "Видеозвонок · пропущен", ""],
    ["talk", "Звонок", "Аудиозвонок · завершён", "30 с"],
    ["late", "Конференция", "Пропущена", ""],
    ["held", "Конференция", "Завершена · участвовали: 4", "1 ч"],
    ["empty", "Конференция", "Не состоялась", ""],
  ]);
  const passing = (filter: Parameters<typeof passesFilter>[1]) =>
    items.filter((item) => passesFilter(item, filter)).map(({ id }) => id);
  expect(passing("calls")).toEqual(["missed", "talk"]);
  expect(passing("conferences")).toEqual(["late", "held", "empty"]);
});

test.each([
  ["10:00:00", "10:00:00", "0 с", "1 мин"],
  ["10:00:00", "10:00:30", "30 с", "1 мин"],
  ["10:00:00", "11:00:00", "1 ч", "1 ч"],
  ["10:00:00", "11:04:41", "1 ч 4 мин 41 с", "1 ч 5 мин"],
  ["10:00:01", "10:00:00", "", "—"],
  ["", "10:00:00", "", "—"],
])("from %s to %s", (start, end, exact, rounded) => {
  expect([formatDurationSeconds(at(start), at(end)), formatDurationMinutes(at(start), at(end))]).toEqual([
    exact,
    rounded,
  ]);
});

test("the countdown shows in the last hour", () => {
  expect([3_600_000, 3_599_500, 61_000, 1, 0].map(formatCountdown)).toEqual([
    "",
    "Начнётся через 60:00",
    "Начнётся через 01:01",
    "Начнётся через 00:01",
    "",
  ]);
});
