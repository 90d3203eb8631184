import { clockDigits } from "../../core/dates/shortDateRules.ts";

const HOUR_MS = 3_600_000;

/** "Начнётся через 17:24", only in the last hour before. */
export function formatCountdown(remainingMs: number): string {
  if (!(remainingMs > 0 && remainingMs < HOUR_MS)) return "";
  const seconds = Math.ceil(remainingMs / 1000);
  return `Начнётся через ${clockDigits(Math.floor(seconds / 60), seconds % 60)}`;
}
