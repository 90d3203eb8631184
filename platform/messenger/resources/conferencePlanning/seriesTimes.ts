import type { ConferenceRecurrence } from "../../../../client/records/conferencePlan.ts";
import { zoneOffset } from "../scheduled/nextRepeat.ts";

const DAY = 86_400_000;

export interface Series {
  /** The clock on the wall there at the first meeting, as if it were that of UTC. */
  localStart: number;
  timeZone: string;
  /** Where the clocks pass a time twice, 1 means the second one. */
  fold: 0 | 1;
  recurrence: ConferenceRecurrence;
}

export interface SeriesMeeting {
  localStart: number;
  startsAt: number;
}

/** Oldest first. It does not end where the series does not. */
export function* meetingsOf({ localStart: first, timeZone, fold, recurrence }: Series): Generator<SeriesMeeting> {
  const { frequency, interval = 1, weekdays = [], count = Infinity } = recurrence;
  const end = recurrence.until ? Date.parse(recurrence.until) + DAY : Infinity;
  const falls = (day: number): boolean => {
    const weekday = isoWeekday(first + day * DAY);
    if (frequency === "daily") return day % interval === 0;
    if (frequency === "workdays") return weekday <= 5;
    const week = Math.floor((day + isoWeekday(first) - 1) / 7);
    return week % interval === 0 && weekdays.includes(weekday);
  };
  for (let day = 0, held = 0; held < count && first + day * DAY < end; day += 1) {
    if (day > 0 && !falls(day)) continue;
    const localStart = first + day * DAY;
    yield { localStart, startsAt: instantOf(localStart, timeZone, fold) };
    if (frequency === "none") return;
    held += 1;
  }
}

/** The series from its second meeting on, or nothing after the last one. */
export function afterFirst(series: Series): Series | undefined {
  const [, second] = meetingsOf(series).take(2);
  if (!second) return undefined;
  const { count } = series.recurrence;
  const recurrence = { ...series.recurrence, ...(count !== undefined && { count: count - 1 }) };
  return { ...series, localStart: second.localStart, recurrence };
}

/** A time that the clocks skip comes as much later as they are moved, so that no meeting is lost. */
export function instantOf(localTime: number, timeZone: string, fold: 0 | 1): number {
  const before = zoneOffset(localTime - DAY, timeZone);
  const after = zoneOffset(localTime + DAY, timeZone);
  const passed = [localTime - before, localTime - after].filter(
    (time) => time + zoneOffset(time, timeZone) === localTime,
  );
  return passed[fold] ?? passed[0] ?? localTime - before;
}

/** Monday is 1. */
export function isoWeekday(localTime: number): number {
  return new Date(localTime).getUTCDay() || 7;
}
