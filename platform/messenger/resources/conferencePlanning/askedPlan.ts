import type { ConferenceRecurrence, RecurrenceFrequency } from "../../../../client/records/conferencePlan.ts";
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { Organisation, User } from "../../organisation.ts";
import { zoneOffset } from "../scheduled/nextRepeat.ts";
import { instantOf, isoWeekday, type Series } from "./seriesTimes.ts";

export const MAX_INVITEES = 100;

const FREQUENCIES: RecurrenceFrequency[] = ["none", "daily", "workdays", "weekly"];
const LOCAL_DATE = /^\d{4}-\d{2}-\d{2}$/;
const EMAIL = /^[^\s@]{1,64}@[^\s@]+\.[^\s@]+$/;
/** A form tells whole minutes, so the minute that is running still counts. */
const GRACE_MS = 60_000;

/** What a meeting is called and how long it takes, as far as the request says so. */
export function askedDetails(body: RequestBody, usualTitle = "") {
  const title = body.text("title").trim() || usualTitle;
  const description = body.text("description").trim();
  const plannedMinutes = body.has("planned_duration_minutes") ? body.number("planned_duration_minutes") : 60;
  if (!title || title.length > 200 || description.length > 5000) throw invalid("Проверьте название и описание.");
  if (!isWholeBetween(plannedMinutes, 1, 1440)) throw invalid("Проверьте длительность встречи.");
  return { title, description, plannedMinutes };
}

export function askedTimeZone(planning: RequestBody): string {
  const timeZone = planning.text("time_zone");
  try {
    zoneOffset(0, timeZone || "?");
    return timeZone;
  } catch {
    throw invalid("Сервер не знает такого часового пояса.");
  }
}

/** The clock there and the instant are both told, so that a client with other rules for a zone is not misunderstood. */
export function askedSeries(body: RequestBody, timeZone: string): Series {
  const planning = body.record("planning");
  const startsAt = Date.parse(body.text("planned_start_at"));
  if (!(startsAt > Date.now() - GRACE_MS)) throw invalid("Выберите время в будущем.");
  const localStart = planning.has("local_start")
    ? Date.parse(`${planning.text("local_start")}Z`)
    : startsAt + zoneOffset(startsAt, timeZone);
  const asked = planning.record("recurrence");
  const series: Series = {
    localStart,
    timeZone,
    fold: asked.number("fold") === 1 ? 1 : 0,
    recurrence: askedRecurrence(asked, localStart),
  };
  if (instantOf(localStart, timeZone, series.fold) !== startsAt) throw invalid("Проверьте дату и часовой пояс.");
  return series;
}

export function askedInvitees({ users }: Organisation, planning: RequestBody, organiser: User) {
  const people = new Set(
    planning.texts("user_ids").map((id) => {
      const user = users.get(id);
      if (!user || user.isVirtual || user.suspended) throw invalid("Этого участника пригласить нельзя.");
      return user;
    }),
  );
  people.delete(organiser);
  const emails = new Set(planning.texts("emails").map((email) => email.trim().toLowerCase()));
  if (!emails.values().every((email) => email.length <= 254 && EMAIL.test(email))) throw invalid("Проверьте адреса.");
  if (people.size + emails.size > MAX_INVITEES) throw invalid(`Можно пригласить до ${MAX_INVITEES} участников.`);
  return { people, emails };
}

function askedRecurrence(asked: RequestBody, localStart: number): ConferenceRecurrence {
  const frequency = FREQUENCIES.find((known) => known === (asked.text("frequency") || "none"));
  const interval = asked.has("interval") ? asked.number("interval") : 1;
  const count = asked.has("count") ? asked.number("count") : undefined;
  const until = asked.text("until") || undefined;
  const weekdays = asked.fields.weekdays;
  const days = Array.isArray(weekdays) ? [1, 2, 3, 4, 5, 6, 7].filter((day) => weekdays.includes(day)) : [];
  const firstDay = isoWeekday(localStart);
  const isSound =
    frequency !== undefined &&
    isWholeBetween(interval, 1, 99) &&
    (count === undefined || (isWholeBetween(count, 1, 10_000) && !until)) &&
    (!until || (LOCAL_DATE.test(until) && until >= new Date(localStart).toISOString().slice(0, 10))) &&
    (frequency !== "weekly" || days.includes(firstDay)) &&
    (frequency !== "workdays" || firstDay <= 5);
  if (!isSound) throw invalid("Проверьте, как повторяется встреча.");
  return { frequency, interval, count, until, weekdays: frequency === "weekly" ? days : undefined };
}

function invalid(text: string): Refusal {
  return new Refusal(422, "conference_plan_invalid", text);
}

function isWholeBetween(value: number, least: number, most: number): boolean {
  return Number.isInteger(value) && value >= least && value <= most;
}
