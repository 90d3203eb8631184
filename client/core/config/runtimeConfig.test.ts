/*
 * Feeds single fields of the global configuration through the reader and checks what survives.
 * Refused values come back as undefined, which lets callers fall back to their build setting,
 * whereas an explicit false must stay false.
 */
import { afterEach, expect, test, vi } from "vitest";
import { readRuntimeConfig } from "./runtimeConfig.ts";

afterEach(() => vi.unstubAllGlobals());

test.each([
  ["publicAppUrl", " https://Chat.example/ ", "https://Chat.example"],
  ["publicAppUrl", "https://chat.example/app", undefined],
  ["publicAppUrl", "https://chat.example/?a=1", undefined],
  ["publicAppUrl", "https://admin@chat.example", undefined],
  ["publicAppUrl", "/app", undefined],
  ["accountDeletionUrl", "javascript:alert(1)", undefined],
  ["downloadsBaseUrl", "/files/apps/", "/files/apps"],
  ["downloadsBaseUrl", "//evil.example", undefined],
  ["downloadsBaseUrl", "files", undefined],
  ["onPremiseMode", "true", undefined],
  ["inviteOnlySignupEnabled", false, false],
] as const)("%s given as %j reads as %j", (field, value, expected) => {
  // Stubbing after the import is enough here, because the reader looks at the global on each call.
  vi.stubGlobal("__VELMO_CONFIG__", { [field]: value });
  expect(readRuntimeConfig()[field]).toBe(expected);
});
