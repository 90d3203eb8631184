const HOUR_MS = 3_600_000;

/** "Начнётся через 17:24", only in the last hour before. */
export function formatCountdown(remainingMs: number): string {
  if (!(remainingMs > 0 && remainingMs < HOUR_MS)) return "";
  const seconds = Math.ceil(remainingMs / 1000);
  const parts = [Math.floor(seconds / 60), seconds % 60].map((part) => String(part).padStart(2, "0"));
  return `Начнётся через ${parts.join(":")}`;
}
