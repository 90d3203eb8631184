import { formatClockTime } from "../../core/dates/shortDateRules.ts";
import { knownTimeZone } from "../../session/availability/zonedTimeRules.ts";
import type { ConferenceSessionReport, ConferenceSessionSummary } from "../../records/conferenceSession.ts";
import { personName } from "../../records/user.ts";

type Instant = string | undefined;

const ATTENDANCE: Readonly<Record<string, string>> = {
  joined: "Участвовал",
  dismissed: "Отклонил",
  ringing: "Приглашён",
};

/** "1 ч 1 мин 1 с", without the parts that are zero. Empty for what is no span. */
export function formatDurationSeconds(start: Instant, end: Instant): string {
  const span = Math.floor(spanOf(start, end) / 1000);
  if (Number.isNaN(span)) return "";
  const parts = [
    [Math.floor(span / 3600), "ч"],
    [Math.floor((span % 3600) / 60), "мин"],
    [span % 60, "с"],
  ] as const;
  return parts.flatMap(([count, unit]) => (count ? `${count} ${unit}` : [])).join(" ") || "0 с";
}

/** "1 ч 5 мин", to the nearest minute and never less than one. */
export function formatDurationMinutes(start: Instant, end: Instant): string {
  const span = spanOf(start, end);
  if (Number.isNaN(span)) return "—";
  const minutes = Math.max(1, Math.round(span / 60_000));
  const hours = Math.floor(minutes / 60);
  return [hours ? `${hours} ч` : "", minutes % 60 ? `${minutes % 60} мин` : ""].filter(Boolean).join(" ");
}

export function formatLongDateTime(instant: Instant): string {
  const date = Date.parse(instant ?? "");
  if (Number.isNaN(date)) return "—";
  return new Intl.DateTimeFormat("ru", { dateStyle: "long", timeStyle: "short" }).format(date);
}

/** "15:01", or an empty text. */
export function clockTimeOf(instant: Instant): string {
  const date = new Date(instant ?? "");
  return Number.isNaN(date.getTime()) ? "" : formatClockTime(date);
}

/** The zone that a meeting is planned in, with its time there unless the reader's clock shows the same. */
export function plannedZoneText(start: string, zone = ""): string {
  const timeZone = knownTimeZone(zone);
  const date = new Date(start);
  if (!timeZone || Number.isNaN(date.getTime())) return zone;
  const there = date.toLocaleTimeString("ru", { hour: "2-digit", minute: "2-digit", timeZone });
  return there === clockTimeOf(start) ? zone : `${there} · ${zone}`;
}

/** "Москва, стандартное время" */
export function localTimeZoneName(): string {
  const parts = new Intl.DateTimeFormat("ru", { timeZoneName: "long" }).formatToParts();
  return parts.find(({ type }) => type === "timeZoneName")?.value ?? "";
}

export function attendanceStateLabel(state: string): string {
  return ATTENDANCE[state] ?? "Не участвовал";
}

export function conferenceStarterName({ session, participants = [] }: ConferenceSessionReport): string {
  const { starter, started_by } = session;
  return (
    personName(starter) ||
    participants.find(({ user_id }) => user_id === started_by)?.display_name ||
    "Участник конференции"
  );
}

/** When it began. A planned meeting to which nobody came never did. */
export function sessionStart({ occurrence_id, first_joined_at, started_at }: ConferenceSessionSummary): Instant {
  return first_joined_at || (occurrence_id ? undefined : started_at);
}

function spanOf(start: Instant, end: Instant): number {
  const span = Date.parse(end ?? "") - Date.parse(start ?? "");
  return span < 0 ? NaN : span;
}
