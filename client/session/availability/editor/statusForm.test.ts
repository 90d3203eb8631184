import { expect, test } from "vitest";
import type { AvailabilityStatus } from "../../../records/status.ts";
import { availabilityStatusLine } from "../statusTexts.ts";
import { zonedDateToInstant } from "../zonedTimeRules.ts";
import { reviewStatusDraft, statusOrigin, type StatusDraft } from "./statusForm.ts";

const MOSCOW = "Europe/Moscow";
/** 22:00 in Moscow. */
const NOW = Date.parse("2027-01-31T19:00:00Z");
const FAMILY = "👨‍👩‍👧";

function review(
  changes: Partial<StatusDraft>,
  status: AvailabilityStatus = { kind: "available" },
  deviceZone = MOSCOW,
) {
  const origin = statusOrigin(status, deviceZone, NOW);
  return reviewStatusDraft(origin, { ...origin.draft, ...changes }, NOW);
}

test.each([
  ["an ordinary day", "2027-03-01", MOSCOW, "2027-02-28T21:00:00Z"],
  ["a skipped midnight", "2018-11-04", "America/Sao_Paulo", "2018-11-04T03:00:00Z"],
  ["a repeated midnight", "2023-11-05", "America/Havana", "2023-11-05T04:00:00Z"],
  ["a skipped day", "2011-12-30", "Pacific/Apia", ""],
  ["a day that no month has", "2027-02-30", MOSCOW, ""],
  ["a year half typed", "0202-02-01", MOSCOW, ""],
])("the start of %s", (_, date, zone, expected) => {
  expect(zonedDateToInstant(date, zone)).toBe(expected ? Date.parse(expected) : undefined);
});

test.each<[Partial<StatusDraft>, string]>([
  [{ kind: "away" }, "2027-01-31T19:30:00.000Z"],
  [{ kind: "away", preset: "4h" }, "2027-01-31T21:00:00.000Z"],
  [{ kind: "away", preset: "end_of_day", zone: "Asia/Tokyo" }, "2027-02-01T15:00:00.000Z"],
  [{ kind: "vacation" }, "2027-01-31T21:00:00.000Z"],
  [{ kind: "vacation", returnDate: "2027-03-03" }, "2027-03-02T21:00:00.000Z"],
])("%j ends at %s", (changes, expiresAt) => {
  expect(review(changes)).toMatchObject({ canSave: true, dirty: true, input: { expiresAt } });
});

test.each<[string, Partial<StatusDraft>, RegExp]>([
  ["160 composed emoji", { message: ` ${FAMILY.repeat(160)} ` }, /^$/],
  ["one more", { message: FAMILY.repeat(161) }, /Не больше 160/],
  ["a line break", { message: "a\nb" }, /Переносы строк/],
  ["a turn of direction", { message: "a\u202eb" }, /Переносы строк/],
  ["no date", { kind: "vacation", returnDate: "" }, /Укажите дату/],
  ["today", { kind: "vacation", returnDate: "2027-01-31" }, /в будущем/],
  ["over a month", { kind: "vacation", returnDate: "2027-03-04" }, /^Не позднее 3 мар.+ г\.$/],
  ["an unconfirmed zone", { kind: "away", zoneConfirmed: false }, /часовой пояс/],
])("the objection to %s", (_, changes, expected) => {
  const { errors, canSave } = review(changes);
  const objection = Object.values(errors).join("");
  expect(objection).toMatch(expected);
  expect(canSave).toBe(objection === "");
});

test("a status that is opened again keeps its end and its limit", () => {
  const away = { kind: "away", message: "обед", expires_at: "2027-01-31T19:07:00Z", time_zone: MOSCOW } as const;
  expect(review({ message: "обед " }, away)).toMatchObject({
    dirty: false,
    preset: null,
    input: { expiresAt: away.expires_at },
  });
  expect(review({ zone: "UTC" }, away).dirty).toBe(true);
  const vacation = { kind: "vacation", starts_at: "2027-01-10T09:00:00Z", expires_at: "2027-02-04T21:00:00Z" } as const;
  expect(review({}, vacation)).toMatchObject({ dirty: false, latestReturnDate: "2027-02-10" });
  expect(review({ kind: "away" }, undefined, "")).toMatchObject({ canSave: false, input: { timeZone: "UTC" } });
});

test.each<[AvailabilityStatus, string | RegExp]>([
  [{ kind: "away", expires_at: "2027-01-31T20:05:00Z", time_zone: MOSCOW }, "Отошёл · до 23:05"],
  [{ kind: "away", expires_at: "2027-01-31T21:00:00Z", time_zone: MOSCOW }, "Отошёл · до 1 февраля, 00:00"],
  [{ kind: "vacation", expires_at: "2027-02-04T21:00:00Z", time_zone: MOSCOW }, "В отпуске · вернусь 5 февраля"],
  [{ kind: "vacation", expires_at: "2027-02-15T12:00:00Z", time_zone: "Mars/Olympus" }, /вернусь 1\d февраля/],
  [{ kind: "away", expires_at: "soon" }, /^Отошёл$/],
])("%j reads as %s", (status, expected) => {
  expect(availabilityStatusLine(status, NOW)).toMatch(expected);
});
