import type { Repetition } from "./storedSchedule.ts";

const HOUR = 3_600_000;
const DAY = 24 * HOUR;
/** No two repeats are further apart, but for a change of the clocks. */
const LONGEST_STEP = { hourly: HOUR, daily: DAY, weekly: 7 * DAY, monthly: 31 * DAY };

/** The first repeat after a moment; none for a single send. Days, weeks and months keep their local time. */
export function nextRepeat({ frequency, firstSendAt, timeZone }: Repetition, after: number): number | undefined {
  if (frequency === "once") return undefined;
  const step = LONGEST_STEP[frequency];
  const firstOnClock = firstSendAt + zoneOffset(firstSendAt, timeZone);

  function repeat(count: number): number {
    if (frequency === "hourly") return firstSendAt + count * step;
    const onClock = frequency === "monthly" ? monthsLater(firstOnClock, count) : firstOnClock + count * step;
    return onClock - zoneOffset(onClock - zoneOffset(onClock, timeZone), timeZone);
  }

  let count = Math.max(Math.floor((after - firstSendAt) / step), 1);
  while (repeat(count) <= after) count += 1;
  return repeat(count);
}

/** Throws a RangeError for an unknown zone. */
export function zoneOffset(time: number, timeZone: string): number {
  const name = new Intl.DateTimeFormat("en", { timeZone, timeZoneName: "longOffset" }).format(time);
  const [, sign = "+", hours = "0", minutes = "0"] = /GMT([+-])(\d+):(\d+)/.exec(name) ?? [];
  return (sign === "+" ? 1 : -1) * (Number(hours) * HOUR + Number(minutes) * 60_000);
}

function monthsLater(time: number, months: number): number {
  const date = new Date(time);
  const month = date.getUTCMonth() + months;
  const lastDay = new Date(Date.UTC(date.getUTCFullYear(), month + 1, 0)).getUTCDate();
  return date.setUTCMonth(month, Math.min(date.getUTCDate(), lastDay));
}
