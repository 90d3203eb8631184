// Calendar arithmetic in a named zone. Instants are milliseconds, dates are "YYYY-MM-DD"; no zone means the device's.

export interface DateTimeParts {
  year: number;
  month: number;
  day: number;
  hour: number;
  minute: number;
  second: number;
}

const HOUR_MS = 3_600_000;
/** No zone's midnight lies further than this from midnight in UTC. */
const REACH_MS = 36 * HOUR_MS;

const formatters = new Map<string, Intl.DateTimeFormat>();

/** Empty when the platform does not tell. */
export function browserTimeZone(): string {
  return knownTimeZone(new Intl.DateTimeFormat().resolvedOptions().timeZone?.trim()) ?? "";
}

export function localTimeZone(): string {
  return browserTimeZone() || "UTC";
}

/** Another person's device may name a zone that this one has never heard of. */
export function knownTimeZone(zone: string | undefined): string | undefined {
  try {
    return zone && formatterOf(zone) ? zone : undefined;
  } catch {
    return undefined;
  }
}

function getZonedDateTimeParts(instant: number, zone = localTimeZone()): DateTimeParts {
  const parts = formatterOf(zone).formatToParts(instant);
  const read = (name: keyof DateTimeParts) => Number(parts.find(({ type }) => type === name)?.value ?? 0);
  return {
    year: read("year"),
    month: read("month"),
    day: read("day"),
    hour: read("hour"),
    minute: read("minute"),
    second: read("second"),
  };
}

/** A day number that the month does not have runs over into the next one. */
export function zonedDate(instant: number, zone?: string, { months = 0, days = 0 } = {}): string {
  const { year, month, day } = getZonedDateTimeParts(instant, zone);
  return utcDate(Date.UTC(year, month - 1 + months, day + days));
}

/** The first instant of that day, also where a change of the clocks skips or repeats midnight. */
export function zonedDateToInstant(date: string, zone: string): number | undefined {
  const target = /^[1-9]\d{3}-\d\d-\d\d$/.test(date) ? Date.parse(date) : NaN;
  if (Number.isNaN(target) || utcDate(target) !== date) return undefined;
  const midnights: number[] = [];
  for (let probe = target - REACH_MS; probe <= target + REACH_MS; probe += 6 * HOUR_MS) {
    const candidate = target - (wallClock(probe, zone) - probe);
    if (wallClock(candidate, zone) === target) midnights.push(candidate);
  }
  if (midnights.length > 0) return Math.min(...midnights);
  const first = firstSecondFrom(target, zone);
  return zonedDate(first, zone) === date ? first : undefined;
}

export function formatIsoDateRu(date: string): string {
  return new Date(date).toLocaleDateString("ru-RU", { dateStyle: "medium", timeZone: "UTC" });
}

export function parseOptionalDate(text: string | undefined): number | undefined {
  const instant = Date.parse(text ?? "");
  return Number.isNaN(instant) ? undefined : instant;
}

/** The first second at which the zone's clocks have reached this reading. */
function firstSecondFrom(reading: number, zone: string): number {
  let low = (reading - REACH_MS) / 1000;
  let high = (reading + REACH_MS) / 1000;
  while (low < high) {
    const middle = Math.floor((low + high) / 2);
    if (wallClock(middle * 1000, zone) < reading) low = middle + 1;
    else high = middle;
  }
  return low * 1000;
}

/** What the zone's clocks show, read as if it were UTC. */
export function wallClock(instant: number, zone: string): number {
  const { year, month, day, hour, minute, second } = getZonedDateTimeParts(instant, zone);
  return Date.UTC(year, month - 1, day, hour, minute, second);
}

function utcDate(instant: number): string {
  return new Date(instant).toISOString().slice(0, 10);
}

function formatterOf(timeZone: string): Intl.DateTimeFormat {
  const formatter =
    formatters.get(timeZone) ??
    new Intl.DateTimeFormat("en-CA", {
      timeZone,
      hourCycle: "h23",
      year: "numeric",
      month: "2-digit",
      day: "2-digit",
      hour: "2-digit",
      minute: "2-digit",
      second: "2-digit",
    });
  formatters.set(timeZone, formatter);
  return formatter;
}
