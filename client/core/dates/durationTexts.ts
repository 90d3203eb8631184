/** "1:05". The minutes grow past an hour. */
export function minutesAndSeconds(seconds: number): string {
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`;
}

/** To the nearest second. */
export function formatElapsed(milliseconds: number): string {
  return minutesAndSeconds(Math.max(Math.round(milliseconds / 1000), 0));
}
