import { isRecord } from "../../../shared/untrusted.ts";
import { readStored, readStoredJson, storedKeys, writeStored } from "../../core/storage/webStorage.ts";
import { soundMessages } from "../../records/soundRecords.ts";
import { sortUniqueMessages } from "../messages/messageOrder.ts";
import { buildHistoryWindow, isSent, olderPageCursor, type HistoryWindow } from "./historyWindow.ts";

// One record a chat, so that a message costs the writing of one window and not of all.

/** The order of use is kept no finer, so that opening a chat in which nothing has happened writes nothing. */
const USE_GRAIN_MS = 600_000;

/** The user's windows, the one used longest ago first. */
export function readThreadCacheWindows(userId: string): HistoryWindow[] {
  return windowsAmong(storedKeys(keyPrefix(userId)).map(readStoredJson));
}

/** Earlier versions kept all windows under one key. It is gone afterwards, which makes room for the records. */
export function takeSingleKeyWindows(userId: string): HistoryWindow[] {
  const stored = readStoredJson(singleKey(userId));
  writeStored(singleKey(userId), null);
  return isRecord(stored) && Array.isArray(stored.windows) ? windowsAmong(stored.windows) : [];
}

/** In a full storage the records of `spareIds` make room, one after the other. Unsent messages are kept elsewhere. */
export function storeWindow(userId: string, window: HistoryWindow, spareIds: readonly string[]) {
  const messages = window.messages.filter(isSent);
  const accessedAt = window.accessedAt - (window.accessedAt % USE_GRAIN_MS);
  const record = JSON.stringify(buildHistoryWindow({ ...window, messages, cursor: window.olderCursor, accessedAt }));
  const key = keyPrefix(userId) + window.conversationId;
  const write = () => writeStored(key, record);
  if (readStored(key) === record || write()) return;
  for (const id of spareIds) {
    removeStoredWindow(userId, id);
    if (write()) return;
  }
  // The record that is there no longer tells the truth.
  removeStoredWindow(userId, window.conversationId);
}

export function removeStoredWindow(userId: string, conversationId: string) {
  writeStored(keyPrefix(userId) + conversationId, null);
}

export function clearStoredWindows(userId: string) {
  for (const key of [singleKey(userId), ...storedKeys(keyPrefix(userId))]) writeStored(key, null);
}

function keyPrefix(userId: string): string {
  return `velmo.chat.thread-cache.v3:${encodeURIComponent(userId)}:`;
}

function singleKey(userId: string): string {
  return `velmo.chat.thread-cache.v2:${encodeURIComponent(userId)}`;
}

function windowsAmong(values: readonly unknown[]): HistoryWindow[] {
  return values.flatMap((value) => reviveWindow(value) ?? []).sort((a, b) => a.accessedAt - b.accessedAt);
}

function reviveWindow(value: unknown): HistoryWindow | null {
  if (!isRecord(value) || typeof value.conversationId !== "string" || !Array.isArray(value.messages)) return null;
  const messages = sortUniqueMessages(soundMessages(value.messages));
  const isWhole = messages.length === value.messages.length;
  if (!isWhole || messages.some((message) => message.conversation_id !== value.conversationId)) return null;
  if (value.kind !== "tail" && value.kind !== "around") return null;
  const olderCursor = value.olderCursor === null ? null : olderPageCursor(messages.find(isSent));
  return { ...(value as unknown as HistoryWindow), messages, olderCursor };
}
