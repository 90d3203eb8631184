import type { Conference } from "../../records/conference.ts";
import { knownTimeZone, wallClock } from "../../session/availability/zonedTimeRules.ts";

const HOUR_MS = 3_600_000;
const LOCAL_DATE_TIME = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}$/;
/** Far enough to both sides of any change of the clocks to meet the offsets before and after it. */
const PROBES_MS = [-36, -12, 0, 12, 36].map((hours) => hours * HOUR_MS);

export function isValidTimeZone(zone: string): boolean {
  return knownTimeZone(zone.trim()) !== undefined;
}

/** What a clock on the wall there shows: "2026-05-18T11:00". */
export function formatLocalDateTime(instant: number | string | Date, zone: string): string {
  return new Date(wallClock(new Date(instant).getTime(), zone.trim())).toISOString().slice(0, 16);
}

/**
 * The instants at which a clock there shows this time, the earliest first: none where the clocks were moved forward
 * over it, two where they were moved back.
 */
export function localStartCandidates(localStart: string, zone: string): string[] {
  const naive = Date.parse(`${localStart}:00Z`);
  if (!isValidTimeZone(zone) || !LOCAL_DATE_TIME.test(localStart) || Number.isNaN(naive)) return [];
  const offsets = PROBES_MS.map((shift) => wallClock(naive + shift, zone.trim()) - (naive + shift));
  return [...new Set(offsets)]
    .map((offset) => naive - offset)
    .filter((instant) => formatLocalDateTime(instant, zone) === localStart)
    .toSorted((a, b) => a - b)
    .map((instant) => new Date(instant).toISOString());
}

/** "15 мая в 10:30 · 60 мин", on the reader's clock. Empty for a conference without a time. */
export function conferenceScheduleLabel({ planned_start_at, planned_duration_minutes }: Conference): string {
  const start = Date.parse(planned_start_at ?? "");
  if (Number.isNaN(start)) return "";
  const when = new Intl.DateTimeFormat("ru", {
    day: "2-digit",
    month: "long",
    hour: "2-digit",
    minute: "2-digit",
  }).format(start);
  return `${when} · ${planned_duration_minutes || 60} мин`;
}
