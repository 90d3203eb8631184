import { readStored, writeStored } from "../../../core/storage/webStorage.ts";
import type { Call } from "../../../records/call.ts";

const STORAGE_KEY = "velmo.call.separate-window-dismissals.v1";
const REMEMBERED_MS = 24 * 60 * 60 * 1000;
const MOST_REMEMBERED = 50;

export function separateWindowPromptKey(call: Pick<Call, "id" | "room_name">): string {
  return [call.id, call.room_name].filter(Boolean).join(":");
}

export function readSeparateWindowDismissals(): string | null {
  return readStored(STORAGE_KEY);
}

export function wasSeparateWindowPromptDismissed(stored: string | null, key: string, now = Date.now()): boolean {
  return key !== "" && recentDismissals(stored, now).some(([dismissed]) => dismissed === key);
}

export function rememberSeparateWindowDismissal(key: string, now = Date.now()): void {
  if (!key) return;
  const others = recentDismissals(readSeparateWindowDismissals(), now)
    .filter(([dismissed]) => dismissed !== key)
    .sort(([, a], [, b]) => b - a)
    .slice(0, MOST_REMEMBERED - 1);
  writeStored(STORAGE_KEY, JSON.stringify(Object.fromEntries([[key, now], ...others])));
}

function recentDismissals(stored: string | null, now: number): [key: string, at: number][] {
  return Object.entries(parseObject(stored)).filter(
    (entry): entry is [string, number] =>
      typeof entry[1] === "number" && entry[1] <= now && now - entry[1] < REMEMBERED_MS,
  );
}

function parseObject(stored: string | null): object {
  try {
    const value: unknown = JSON.parse(stored ?? "{}");
    return typeof value === "object" && value !== null && !Array.isArray(value) ? value : {};
  } catch {
    return {};
  }
}
