/** With the date and the time, unless told otherwise. Empty for what is no instant: a record may come without it. */
export function formatDateTime(time: string | null | undefined, options?: Intl.DateTimeFormatOptions): string {
  const date = new Date(time ?? "");
  return Number.isNaN(date.getTime()) ? "" : date.toLocaleString("ru-RU", options);
}
