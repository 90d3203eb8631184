type Instant = string | number | Date;

const MONTHS = ["янв.", "февр.", "мар.", "апр.", "мая", "июн.", "июл.", "авг.", "сент.", "окт.", "нояб.", "дек."];

/** The time of a row in the chat list, which has no room for a year. */
export function formatConversationTime(value: Instant | null | undefined, now: Instant = new Date()): string {
  const date = readInstant(value);
  if (!date) return "";
  return isSameLocalDay(date, new Date(now)) ? formatClockTime(date) : dayAndMonth(date);
}

/** "09:05". Written by hand: every row asks for it, and a formatter costs many times more. */
export function formatClockTime(date: Date): string {
  return clockDigits(date.getHours(), date.getMinutes());
}

/** Two digits each: "01:05". */
export function clockDigits(...parts: number[]): string {
  return parts.map((part) => String(part).padStart(2, "0")).join(":");
}

export function isSameLocalDay(a: Date, b: Date): boolean {
  return a.getDate() === b.getDate() && a.getMonth() === b.getMonth() && a.getFullYear() === b.getFullYear();
}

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

function dayAndMonth(date: Date): string {
  return `${date.getDate()} ${MONTHS[date.getMonth()]}`;
}

function readInstant(value: Instant | null | undefined): Date | null {
  const date = new Date(value || NaN);
  return Number.isNaN(date.getTime()) ? null : date;
}
