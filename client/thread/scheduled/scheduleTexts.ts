import { formatClockTime, formatDateTime } from "../../core/dates/shortDateRules.ts";
import type { ScheduledMessage, ScheduleFrequency } from "../../records/scheduledMessage.ts";

export const FREQUENCY_LABELS: ReadonlyMap<ScheduleFrequency, string> = new Map([
  ["once", "Один раз"],
  ["hourly", "Каждый час"],
  ["daily", "Каждый день"],
  ["weekly", "Каждую неделю"],
  ["monthly", "Каждый месяц"],
]);

export function scheduleFrequencyLabel(frequency: ScheduleFrequency): string {
  return FREQUENCY_LABELS.get(frequency) ?? "Каждый месяц";
}

export function scheduledMessageLabel({
  frequency,
  next_send_at,
}: Pick<ScheduledMessage, "frequency" | "next_send_at">): string {
  const time = formatDateTime(next_send_at, { dateStyle: "short", timeStyle: "short" });
  return [scheduleFrequencyLabel(frequency), time].filter(Boolean).join(" · ");
}

export function scheduleTimeLabel(sendAt: string, frequency: ScheduleFrequency): string {
  const time = formatDateTime(sendAt, { day: "2-digit", month: "long", hour: "2-digit", minute: "2-digit" });
  return [time, scheduleFrequencyLabel(frequency)].filter(Boolean).join(" · ");
}

/** The value of a field for a local date and time. */
export function toDateTimeLocalValue(date: Date): string {
  const two = (part: number) => String(part).padStart(2, "0");
  const day = `${String(date.getFullYear()).padStart(4, "0")}-${two(date.getMonth() + 1)}-${two(date.getDate())}`;
  return `${day}T${formatClockTime(date)}`;
}
