import { readStoredJson, writeStored } from "../../../core/storage/webStorage.ts";
import { distinctLanguages, isLanguageName, normalizeAiLanguage } from "./aiPresetRules.ts";

const MAX_RECENT = 4;

export function loadRecentAiLanguages(accountId: string): string[] {
  const stored = readStoredJson(aiLanguagesStorageKey(accountId));
  const entries: unknown[] = Array.isArray(stored) ? stored : [];
  return entries
    .filter((entry) => typeof entry === "string")
    .filter((name) => name.trim() && isLanguageName(name))
    .slice(0, MAX_RECENT);
}

export function rememberAiLanguage(accountId: string, language: string, current: readonly string[]): string[] {
  const recent = distinctLanguages([normalizeAiLanguage(language), ...current]).slice(0, MAX_RECENT);
  writeStored(aiLanguagesStorageKey(accountId), JSON.stringify(recent));
  return recent;
}

function aiLanguagesStorageKey(accountId: string): string {
  return `velmo.composer-ai.languages:${accountId}`;
}
