import type { ConferenceOccurrence, ConferenceRecurrence } from "../../records/conferencePlan.ts";
import { knownTimeZone, zonedDate } from "../../session/availability/zonedTimeRules.ts";

const WEEKDAYS = ["пн", "вт", "ср", "чт", "пт", "сб", "вс"];
const WORKDAYS = "пн, вт, ср, чт, пт";

/** Monday is 1. Takes a local date, with or without a time. */
export function weekdayOf(localDate: string): number {
  return new Date(`${localDate.slice(0, 10)}T12:00Z`).getUTCDay() || 7;
}

/** Why the series cannot begin like this, or an empty text. */
export function validateRecurrence(recurrence: ConferenceRecurrence, localStart: string): string {
  const { frequency, interval = 1, weekdays = [], until, count } = recurrence;
  const firstDay = weekdayOf(localStart);
  if (frequency === "workdays" && firstDay > 5) {
    return "Для повтора по будням выберите первую встречу с понедельника по пятницу.";
  }
  if (frequency === "weekly" && !weekdays.includes(firstDay)) {
    return "Первая встреча должна приходиться на выбранный день недели.";
  }
  if (frequency !== "none" && !isWholeBetween(interval, 1, 99)) return "Интервал должен быть от 1 до 99.";
  if (count !== undefined && !isWholeBetween(count, 1, 10_000)) {
    return "Количество встреч должно быть от 1 до 10 000.";
  }
  if (until !== undefined && until < localStart.slice(0, 10))
    return "Последняя дата должна быть не раньше первой встречи.";
  return "";
}

/** With one of its meetings, the days are the reader's own: Thursday evening in its zone may be Friday here. */
export function recurrenceSummary(
  recurrence: ConferenceRecurrence | undefined,
  meeting?: Pick<ConferenceOccurrence, "planned_start_at" | "time_zone">,
): string {
  if (!recurrence || recurrence.frequency === "none") return "Не повторять";
  const { frequency, interval = 1, weekdays = [] } = recurrence;
  if (frequency === "daily") return interval === 1 ? "Каждый день" : `Каждые ${interval} дн.`;
  const start = Date.parse(meeting?.planned_start_at ?? "");
  const dayIn = (zone?: string) => (start ? weekdayOf(zonedDate(start, zone)) : 0);
  const shift = dayIn() - dayIn(knownTimeZone(meeting?.time_zone));
  const days = (frequency === "workdays" ? [1, 2, 3, 4, 5] : weekdays)
    .map((day) => WEEKDAYS[(day + shift + 6) % 7])
    .join(", ");
  if (days === WORKDAYS && (interval === 1 || frequency === "workdays")) return "По будням";
  const step = interval === 1 ? "Еженедельно" : `Каждые ${interval} нед.`;
  return `${step} · ${days}`;
}

export function repeats(recurrence: ConferenceRecurrence | undefined): boolean {
  return Boolean(recurrence?.frequency) && recurrence?.frequency !== "none";
}

function isWholeBetween(value: number, least: number, most: number): boolean {
  return Number.isInteger(value) && value >= least && value <= most;
}
