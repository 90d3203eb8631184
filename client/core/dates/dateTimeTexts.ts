import { dayAndMonth, formatClockTime, type Instant, isSameLocalDay, readInstant } from "./shortDateRules.ts";

/** With the date and the time, unless told otherwise. Empty for what is no instant: a record may come without it. */
export function formatDateTime(time: string | null | undefined, options?: Intl.DateTimeFormatOptions): string {
  const date = new Date(time ?? "");
  return Number.isNaN(date.getTime()) ? "" : date.toLocaleString("ru-RU", options);
}

/** "09:05" today, else "3 мая", with the year when it is another one. Empty for what is no instant. */
export function formatShortDate(
  value: Instant | null | undefined,
  { includeTime = false, now = new Date() }: { includeTime?: boolean; now?: Instant } = {},
): string {
  const date = readInstant(value);
  if (!date) return "";
  const today = new Date(now);
  if (isSameLocalDay(date, today)) return formatClockTime(date);
  const day =
    date.getFullYear() === today.getFullYear() ? dayAndMonth(date) : `${dayAndMonth(date)} ${date.getFullYear()}`;
  return includeTime ? `${day}, ${formatClockTime(date)}` : day;
}

/** "09:05" today, else "3 мая, 09:05". */
export function formatCallHistoryTime(value: Instant | null | undefined, now: Instant = new Date()): string {
  const date = readInstant(value);
  if (!date) return "";
  return isSameLocalDay(date, new Date(now)) ? formatClockTime(date) : `${dayAndMonth(date)}, ${formatClockTime(date)}`;
}
