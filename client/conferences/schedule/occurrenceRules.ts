import { formatShortDate } from "../../core/dates/shortDateRules.ts";
import type { Conference } from "../../records/conference.ts";
import type { ConferenceOccurrence, ConferenceOccurrenceStatus } from "../../records/conferencePlan.ts";

const HOUR_MS = 3_600_000;
const STATUS_LABELS: Readonly<Record<ConferenceOccurrenceStatus, string>> = {
  scheduled: "Запланирована",
  ringing: "Идёт вызов",
  ongoing: "Идёт сейчас",
  completed: "Завершена",
  not_held: "Не состоялась",
  not_started: "Пропущена",
  not_launched: "Не запущена",
  cancelled: "Отменена",
};

export function occurrenceStatusLabel(status: ConferenceOccurrenceStatus): string {
  return STATUS_LABELS[status] ?? "";
}

/** "11:00" today, else "18 мая, 11:00", with the year when it is another one. */
export function formatMeetingTime(instant: string | undefined, now: number = Date.now()): string {
  return formatShortDate(instant, { includeTime: true, now });
}

/** The meeting of a series whose time has come, and that may still begin. */
export function findDueOccurrence({ status, planning }: Conference, now: number): ConferenceOccurrence | undefined {
  if (status !== "planned") return undefined;
  // The server may not have moved the next one up yet, and it must not be missing from every list meanwhile.
  return [planning?.current_occurrence, planning?.next_occurrence].find(
    (occurrence) => occurrence?.status === "scheduled" && isInStartHour(occurrence.planned_start_at, now),
  );
}

/** The same for a conference without a series. */
export function isAwaitingStart(conference: Conference, now: number): boolean {
  return (
    conference.status === "planned" &&
    !conference.reusable &&
    conference.planning?.schedule_version !== 1 &&
    !wasStarted(conference) &&
    isInStartHour(conference.planned_start_at, now)
  );
}

/** The next meeting of each series and all single ones that are still to come, the earliest first. */
export function upcomingPlannedConferences(conferences: readonly Conference[], now: number): Conference[] {
  return conferences
    .flatMap((conference) => {
      const { planning } = conference;
      if (planning?.schedule_version !== 1) return conference;
      const next = planning.next_occurrence;
      if (next?.status !== "scheduled") return [];
      return { ...conference, title: next.title, status: "planned" as const, planned_start_at: next.planned_start_at };
    })
    .filter(({ status, planned_start_at }) => status === "planned" && startOf(planned_start_at) > now)
    .toSorted((a, b) => startOf(a.planned_start_at) - startOf(b.planned_start_at));
}

/** The server's occurrences, followed by the meetings that nobody has started and that it does not list yet. */
export function withMissedOccurrences(
  conferences: readonly Conference[],
  occurrences: readonly ConferenceOccurrence[],
  now: number,
): ConferenceOccurrence[] {
  const known = new Set(occurrences.map(({ id }) => id));
  const missed = conferences.flatMap((conference) => {
    const occurrence = unstartedOccurrence(conference);
    const start = startOf(occurrence?.planned_start_at);
    if (!occurrence || known.has(occurrence.id) || !(now >= start + HOUR_MS)) return [];
    return {
      ...occurrence,
      status: "not_started" as const,
      reason: "start_timeout",
      ended_at: new Date(start + HOUR_MS).toISOString(),
    };
  });
  return [...occurrences, ...missed];
}

function unstartedOccurrence(conference: Conference): ConferenceOccurrence | undefined {
  const { id, status, planning, planned_start_at } = conference;
  if (planning?.schedule_version === 1) {
    const occurrence = planning.current_occurrence ?? planning.next_occurrence;
    const isUnstarted = occurrence?.status === "scheduled" && !occurrence.auto_start && !occurrence.session_id;
    return isUnstarted && status !== "ongoing" && status !== "ending" ? occurrence : undefined;
  }
  const start = startOf(planned_start_at);
  if (conference.reusable || wasStarted(conference) || Number.isNaN(start)) return undefined;
  if (status !== "planned" && status !== "finished") return undefined;
  return {
    id,
    conference_id: id,
    series_id: "",
    segment_id: "",
    title: conference.title,
    description: conference.description,
    time_zone: planning?.time_zone ?? "UTC",
    planned_start_at: new Date(start).toISOString(),
    planned_end_at: new Date(start + (conference.planned_duration_minutes ?? 60) * 60_000).toISOString(),
    status: "not_started",
    recurrence: { frequency: "none" },
    auto_start: false,
    revision: 0,
  };
}

function wasStarted({ started_at, active_session_id }: Conference): boolean {
  return Boolean(started_at || active_session_id);
}

function isInStartHour(plannedStart: string | undefined, now: number): boolean {
  const start = startOf(plannedStart);
  return now >= start && now < start + HOUR_MS;
}

function startOf(plannedStart: string | undefined): number {
  return Date.parse(plannedStart ?? "");
}
