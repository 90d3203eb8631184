import { isRecord } from "../../../shared/untrusted.ts";
import { importedPreviewGuard } from "../../core/importedPreviews/ImportedMediaPreviewGuard.ts";
import { readStoredJson, writeStored } from "../../core/storage/webStorage.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { isMessage, isUnsentMessage, type Message } from "../../records/message.ts";
import { defineResource } from "../../runtime/runtime.ts";
import { deferredWrites } from "../deferredWrite.ts";
import { currentUserId } from "../../session/login.ts";
import { sortUniqueMessages } from "../messages/messageOrder.ts";
import type { MessageChange } from "./historyJournal.ts";
import { buildHistoryWindow, olderPageCursor, reachesChatEnd, type HistoryWindow } from "./historyWindow.ts";

export interface ThreadCache {
  get(conversationId: string): HistoryWindow | undefined;
  allMessages(): Message[];
  rememberHistoryWindow(source: Omit<Parameters<typeof buildHistoryWindow>[0], "accessedAt">): void;
  /** Counts as a use: the windows used longest ago are the first to go. */
  touch(conversationId: string): void;
  change(conversationId: string, change: MessageChange): void;
  /** Keeps new messages out of a window that is not known to end where its chat does. */
  detachUnlessCurrent(conversationId: string, chat: ConversationSummary | undefined): void;
  invalidateCachedWindow(conversationId: string): void;
}

const THREAD_CACHE_MAX_WINDOWS = 60;

/** The windows of the chats opened last. They live in memory, and reach the storage when there is time. */
export const threadCache = defineResource("threadCache", "account", (app): ThreadCache => {
  const userId = currentUserId(app);
  // In the order of their last use.
  const windows = readThreadCacheWindows(userId);
  const write = () => writeThreadCache(userId, [...windows.values()]);
  const persistThreadCache = () => app.resource(deferredWrites).request(write);
  const allMessages = () => [...windows.values()].flatMap((window) => window.messages);
  for (const message of allMessages()) importedPreviewGuard.observe(message, false);

  function keepAsNewest(window: HistoryWindow) {
    windows.delete(window.conversationId);
    windows.set(window.conversationId, window);
    for (const id of windows.keys()) {
      if (windows.size <= THREAD_CACHE_MAX_WINDOWS) break;
      windows.delete(id);
    }
    persistThreadCache();
  }

  return {
    get: (conversationId) => windows.get(conversationId),
    allMessages,
    rememberHistoryWindow: (source) => keepAsNewest(buildHistoryWindow({ ...source, accessedAt: Date.now() })),
    touch(conversationId) {
      const window = windows.get(conversationId);
      if (window) keepAsNewest({ ...window, accessedAt: Date.now() });
    },
    change(conversationId, change) {
      const window = windows.get(conversationId);
      const messages = change(window?.messages ?? [], window?.kind === "tail");
      if (window && messages !== window.messages) {
        windows.set(conversationId, buildHistoryWindow({ ...window, messages, cursor: window.olderCursor }));
        persistThreadCache();
      } else if (!window && messages.some(isUnsentMessage)) {
        // Written into a chat whose history never loaded: nothing else would keep it.
        keepAsNewest(
          buildHistoryWindow({ conversationId, kind: "around", messages, cursor: null, accessedAt: Date.now() }),
        );
      }
    },
    detachUnlessCurrent(conversationId, chat) {
      const window = windows.get(conversationId);
      if (window?.kind !== "tail") return;
      if (chat && (window.lastMessageId === chat.last_message_id || reachesChatEnd(window.messages, chat))) return;
      windows.set(conversationId, { ...window, kind: "around", lastMessageId: "" });
    },
    invalidateCachedWindow(conversationId) {
      if (windows.delete(conversationId)) persistThreadCache();
    },
  };
});

export function readThreadCacheWindows(userId: string): Map<string, HistoryWindow> {
  const stored = userId ? readStoredJson(threadCacheKey(userId)) : undefined;
  const list: unknown[] = isRecord(stored) && Array.isArray(stored.windows) ? stored.windows : [];
  const windows = list.filter(isHistoryWindow).slice(-THREAD_CACHE_MAX_WINDOWS).map(revive);
  return new Map(windows.map((window) => [window.conversationId, window]));
}

/** When the storage is full, the more recently used half is tried, and so on. */
export function writeThreadCache(userId: string, windows: readonly HistoryWindow[]) {
  const text = `{"version":2,"windows":[${windows.map(windowText).join(",")}]}`;
  if (writeStored(threadCacheKey(userId), text) || windows.length === 0) return;
  writeThreadCache(userId, windows.slice(Math.ceil(windows.length / 2)));
}

export function clearThreadCache(userId: string) {
  writeStored(threadCacheKey(userId), null);
}

function threadCacheKey(userId: string): string {
  return `velmo.chat.thread-cache.v2:${encodeURIComponent(userId)}`;
}

const windowTexts = new WeakMap<HistoryWindow, string>();

function windowText(window: HistoryWindow): string {
  const text = windowTexts.get(window) ?? JSON.stringify(window);
  windowTexts.set(window, text);
  return text;
}

function isHistoryWindow(value: unknown): value is HistoryWindow {
  if (!isRecord(value) || typeof value.conversationId !== "string" || !Array.isArray(value.messages)) return false;
  const belongs = (message: unknown) => isMessage(message) && message.conversation_id === value.conversationId;
  return (value.kind === "tail" || value.kind === "around") && value.messages.every(belongs);
}

function revive(window: HistoryWindow): HistoryWindow {
  const messages = sortUniqueMessages(window.messages.map(failIfPending));
  const olderCursor = window.olderCursor === null ? null : olderPageCursor(messages.find((m) => !isUnsentMessage(m)));
  return { ...window, messages, olderCursor };
}

/** The send that it was waiting for ended with the page. As a failed message it can be sent again. */
function failIfPending(message: Message): Message {
  if (message.delivery_status !== "pending") return message;
  return { ...message, delivery_status: "failed", upload_progress: undefined };
}
