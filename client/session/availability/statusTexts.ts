import type { AvailabilityStatus } from "../../records/status.ts";
import { knownTimeZone, zonedDate } from "./zonedTimeRules.ts";

type Term = Pick<AvailabilityStatus, "kind" | "expires_at" | "time_zone">;

export function availabilityKindLabel(kind: string | undefined): string {
  return kind === "away" ? "Отошёл" : kind === "vacation" ? "В отпуске" : "Доступен";
}

/** When the person is back, by the clock of their own zone. Empty for a status without an end. */
export function formatStatusExpiry({ kind, expires_at, time_zone }: Term, now = Date.now()): string {
  const end = Date.parse(expires_at ?? "");
  if (kind === "available" || Number.isNaN(end)) return "";
  const timeZone = knownTimeZone(time_zone);
  const day = new Date(end).toLocaleDateString("ru-RU", { timeZone, day: "numeric", month: "long" });
  if (kind === "vacation") return `Вернусь ${day}`;
  const time = new Date(end).toLocaleTimeString("ru-RU", { timeZone, hour: "2-digit", minute: "2-digit" });
  return zonedDate(end, timeZone) === zonedDate(now, timeZone) ? `До ${time}` : `До ${day}, ${time}`;
}

export function availabilityStatusLine(status: Term, now = Date.now()): string {
  const expiry = formatStatusExpiry(status, now).replace(/^./, (letter) => letter.toLowerCase());
  return [availabilityKindLabel(status.kind), expiry].filter(Boolean).join(" · ");
}
