import { isOneOf, trimmedText } from "../untrusted.ts";

// Reports name platforms, processes and reasons only from these fixed lists, so that no free text gets into one.

export const DESKTOP_PLATFORMS = ["desktop-macos", "desktop-windows", "desktop-linux", "desktop"] as const;
const PROCESS_TYPES = ["main", "renderer", "gpu", "utility", "network_service"] as const;
const PROCESS_GONE_REASONS = [
  "clean_exit",
  "abnormal_exit",
  "killed",
  "crashed",
  "oom",
  "launch_failed",
  "integrity_failure",
  "memory_eviction",
] as const;

export type DesktopPlatform = (typeof DESKTOP_PLATFORMS)[number];
export type ProcessType = (typeof PROCESS_TYPES)[number] | "other";
export type ProcessGoneReason = (typeof PROCESS_GONE_REASONS)[number] | "unknown";

export function normalizeDesktopPlatform(value: unknown): DesktopPlatform {
  const name = trimmedText(value);
  if (name === "darwin") return "desktop-macos";
  if (name === "win32") return "desktop-windows";
  if (name === "linux") return "desktop-linux";
  return isOneOf(DESKTOP_PLATFORMS, name) ? name : "desktop";
}

export function normalizeProcessType(value: unknown): ProcessType {
  const name = trimmedText(value)
    .toLowerCase()
    .replace(/[\s-]+/g, "_");
  if (name === "browser") return "main";
  if (name === "networkservice") return "network_service";
  return isOneOf(PROCESS_TYPES, name) ? name : "other";
}

export function normalizeProcessGoneReason(value: unknown): ProcessGoneReason {
  const name = trimmedText(value).toLowerCase().replace("-", "_");
  return isOneOf(PROCESS_GONE_REASONS, name) ? name : "unknown";
}
