import { expect, onTestFinished, test, vi } from "vitest";
import type { Conference } from "../../records/conference.ts";
import type { ConferenceOccurrence, ConferenceRecurrence } from "../../records/conferencePlan.ts";
import { conferenceScheduleLabel, localStartCandidates } from "./meetingTimeRules.ts";
import { findDueOccurrence, upcomingPlannedConferences, withMissedOccurrences } from "./occurrenceRules.ts";
import { recurrenceSummary, validateRecurrence } from "./recurrenceRules.ts";

const HOUR = 3_600_000;
const MONDAY = "2027-03-15T09:00";
const SATURDAY = "2027-03-20T09:00";

test.for([
  ["an ordinary time", "2025-03-10T09:00", "UTC", ["2025-03-10T09:00:00.000Z"]],
  ["the clocks skip it", "2027-03-28T02:30", "Europe/Berlin", []],
  ["they pass it twice", "2027-10-31T02:30", "Europe/Berlin", ["2027-10-31T00:30:00.000Z", "2027-10-31T01:30:00.000Z"]],
  [
    "by half an hour",
    "2027-04-04T01:45",
    "Australia/Lord_Howe",
    ["2027-04-03T14:45:00.000Z", "2027-04-03T15:15:00.000Z"],
  ],
  ["a day that a zone left out", "2011-12-30T12:00", "Pacific/Apia", []],
  ["no such date", "2027-02-30T12:00", "UTC", []],
  ["a zone of blanks", "2027-05-18T11:00", "  ", []],
  ["an unknown zone", "2027-05-18T11:00", "Европа/Москва", []],
] as const)("local start: %s", ([, start, zone, instants]) => {
  expect(localStartCandidates(start, zone)).toEqual(instants);
});

test("the first broken rule of a series is told", () => {
  const cases: [ConferenceRecurrence, string, RegExp | ""][] = [
    [{ frequency: "workdays", interval: 0 }, SATURDAY, /с понедельника по пятницу/],
    [{ frequency: "weekly", interval: 0, weekdays: [] }, MONDAY, /выбранный день недели/],
    [{ frequency: "daily", interval: NaN }, MONDAY, /от 1 до 99/],
    [{ frequency: "none", count: 2.5 }, MONDAY, /от 1 до 10 000/],
    [{ frequency: "daily", count: 10_001 }, MONDAY, /от 1 до 10 000/],
    [{ frequency: "daily", until: "2027-03-14" }, MONDAY, /не раньше первой встречи/],
    [{ frequency: "daily", until: "2027-03-15" }, MONDAY, ""],
    [{ frequency: "weekly", weekdays: [1, 6], count: 10_000 }, SATURDAY, ""],
  ];
  for (const [recurrence, start, text] of cases) {
    expect(validateRecurrence(recurrence, start), JSON.stringify(recurrence)).toMatch(text || /^$/);
  }
  expect(recurrenceSummary({ frequency: "weekly", weekdays: [1, 2, 3, 4, 5] })).toBe("По будням");
  expect(recurrenceSummary({ frequency: "weekly", interval: 2, weekdays: [1, 3] })).toBe("Каждые 2 нед. · пн, ср");
});

test("what is to come and what was missed follows from the plans", () => {
  const now = Date.parse("2027-03-15T12:00Z");
  const at = (hours: number) => new Date(now + hours * HOUR).toISOString();
  const occurrence = (id: string, hours: number, fields?: Partial<ConferenceOccurrence>): ConferenceOccurrence => {
    return { id, conference_id: "series", title: id, planned_start_at: at(hours), status: "scheduled", ...fields };
  };
  const series = (next: ConferenceOccurrence): Conference => {
    return {
      id: `series of ${next.id}`,
      status: "planned",
      planning: { revision: 1, schedule_version: 1, next_occurrence: next },
    };
  };
  const single = (id: string, hours: number): Conference => ({ id, status: "planned", planned_start_at: at(hours) });
  const all = [
    single("later", 3),
    series(occurrence("standup", 1)),
    series(occurrence("cancelled", 2, { status: "cancelled" })),
    series(occurrence("forgotten", -1)),
    series(occurrence("due", -0.9)),
    series(occurrence("starts by itself", -2, { auto_start: true })),
    single("nobody came", -1),
    single("still time", -0.9),
  ];
  expect(upcomingPlannedConferences(all, now).map(({ title, id }) => title ?? id)).toEqual(["standup", "later"]);
  expect(all.flatMap((conference) => findDueOccurrence(conference, now)?.id ?? [])).toEqual(["due"]);
  const missed = withMissedOccurrences(all, [occurrence("told", -30, { status: "completed" })], now);
  expect(missed.map(({ id, status, ended_at }) => [id, status, ended_at])).toEqual([
    ["told", "completed", undefined],
    ["forgotten", "not_started", at(0)],
    ["nobody came", "not_started", at(0)],
  ]);
});

test("the schedule is told on the reader's clock", () => {
  vi.stubEnv("TZ", "Asia/Vladivostok");
  onTestFinished(() => void vi.unstubAllEnvs());
  const planned = { id: "c", status: "planned", planned_start_at: "2027-05-15T07:30:00Z" } as const;
  expect(conferenceScheduleLabel(planned)).toBe("15 мая в 17:30 · 60 мин");
  expect(conferenceScheduleLabel({ id: "c", status: "ongoing", planned_start_at: "" })).toBe("");

  const series: ConferenceRecurrence = { frequency: "weekly", weekdays: [4, 7] };
  const meeting = { planned_start_at: "2027-01-07T22:00:00+03:00", time_zone: "Europe/Moscow" };
  expect(recurrenceSummary(series)).toBe("Еженедельно · чт, вс");
  expect(recurrenceSummary(series, meeting)).toBe("Еженедельно · пт, пн");
  expect(recurrenceSummary({ frequency: "workdays" }, meeting)).toBe("Еженедельно · вт, ср, чт, пт, сб");
});
