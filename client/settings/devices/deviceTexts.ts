import { formatDateTime } from "../../core/dates/shortDateRules.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";

const PLATFORM_LABELS = new Map([
  ["web", "Web"],
  ["desktop-macos", "desktop — macOS"],
  ["desktop-windows", "desktop — Windows"],
  ["desktop-linux", "desktop — Linux"],
  ["desktop", "desktop"],
  ["ios", "iPhone"],
  ["android", "Android"],
]);

export function devicePlatformLabel(platform: string | undefined): string {
  return PLATFORM_LABELS.get(platform?.trim().toLowerCase() ?? "") ?? "Неизвестное устройство";
}

export function formatLastActivityRu(time: string | undefined): string {
  return formatDateTime(time, { dateStyle: "medium", timeStyle: "short" }) || "неизвестно";
}

export function activeSessionsErrorText(error: unknown): string {
  return describeFailure(error, "Не удалось загрузить активные сеансы.");
}

/** Where the server names no reason. */
export const deviceDisconnectErrorText = "Не удалось отключить устройство.";
