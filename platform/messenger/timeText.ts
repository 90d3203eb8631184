/** One form for all times, because clients compare them as texts. */
export function timeText(time: number): string;
export function timeText(time: number | undefined): string | undefined;
export function timeText(time: number | undefined): string | undefined {
  return time === undefined ? undefined : new Date(time).toISOString();
}
