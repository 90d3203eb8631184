/*
 * Turns stored or received look settings into known values and picks the document's theme from
 * them. Unknown values fall back to "system" and "mint" instead of failing, so merging two device
 * records gives a usable look even when both are absent.
 */
import type { AppearanceMode, CurrentDevice, LightTheme } from "../../records/session.ts";

/** The value of the document's `data-theme`. */
export type Theme = "light" | "telegram" | "dark";

export function normalizeAppearance(value: unknown): AppearanceMode {
  return value === "dark" || value === "light" ? value : "system";
}

export function normalizeLightTheme(value: unknown): LightTheme {
  return value === "telegram" ? value : "mint";
}

export function resolveAppearance(appearance: AppearanceMode, systemPrefersDark: boolean): "light" | "dark" {
  if (appearance !== "system") return appearance;
  return systemPrefersDark ? "dark" : "light";
}

export function resolveTheme(appearance: AppearanceMode, lightTheme: LightTheme, systemPrefersDark: boolean): Theme {
  // Dark wins over the light theme: "system" on a dark system gives "dark" even with `lightTheme`
  // "telegram".
  if (resolveAppearance(appearance, systemPrefersDark) === "dark") return "dark";
  return lightTheme === "telegram" ? "telegram" : "light";
}

export function mergeCurrentDevice(stored?: CurrentDevice, incoming?: CurrentDevice): CurrentDevice {
  // Incoming fields win one by one. The fallback to the stored look happens before the check, so
  // an unknown incoming appearance over a stored "dark" gives "system", not "dark".
  return {
    ...stored,
    ...incoming,
    appearance: normalizeAppearance(incoming?.appearance ?? stored?.appearance),
    light_theme: normalizeLightTheme(incoming?.light_theme ?? stored?.light_theme),
  };
}
