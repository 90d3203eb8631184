import { VIRTUALIZED_HISTORY_ENABLED } from "../../core/config/buildSettings.ts";
import { importedPreviewGuard } from "../../core/importedPreviews/ImportedMediaPreviewGuard.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { isUnsentMessage, type Message } from "../../records/message.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";
import { currentUserId } from "../../session/login.ts";
import { deferredWrites } from "../deferredWrite.ts";
import { outbox } from "../sending/outbox.ts";
import { trimCachedWindows } from "../storedHistory/memoryBound.ts";
import { withStoredHistory } from "../storedHistory/storedHistory.ts";
import type { MessageChange } from "./historyJournal.ts";
import { buildHistoryWindow, reachesChatEnd, type HistoryWindow } from "./historyWindow.ts";
import { openConversation } from "./openConversation.ts";
import {
  clearStoredWindows,
  readThreadCacheWindows,
  removeStoredWindow,
  storeWindow,
  takeSingleKeyWindows,
} from "./storedWindows.ts";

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
  /** Takes in what the database holds, as used longest ago. What is in memory already knows better. */
  adopt(stored: HistoryWindow): void;
}

const THREAD_CACHE_MAX_WINDOWS = 60;

/**
 * The windows of the chats opened last. They live in memory, and reach the storage when there is time: one of their own,
 * or the database in a build that keeps the history.
 */
export const threadCache = defineResource("threadCache", "account", (app): ThreadCache => {
  const userId = currentUserId(app);
  // In the order of their last use.
  const windows = new Map<string, HistoryWindow>();
  const allMessages = () => [...windows.values()].flatMap((window) => window.messages);

  function persist(written: HistoryWindow) {
    const { conversationId } = written;
    const write = () => {
      const window = windows.get(conversationId);
      if (VIRTUALIZED_HISTORY_ENABLED) {
        // The memory may have had no room for it.
        void withStoredHistory(app, (history, account) => history.rememberWindow(account, window ?? written));
        return;
      }
      const ids = [...windows.keys()];
      if (window) storeWindow(userId, window, ids.slice(0, ids.indexOf(conversationId)));
    };
    app.resource(deferredWrites).request(write, `history:${conversationId}`);
  }

  function forget(conversationId: string) {
    windows.delete(conversationId);
    if (VIRTUALIZED_HISTORY_ENABLED)
      void withStoredHistory(app, (history, account) => history.clear(account, conversationId));
    else removeStoredWindow(userId, conversationId);
  }

  function holdAsNewest(window: HistoryWindow) {
    windows.delete(window.conversationId);
    windows.set(window.conversationId, window);
    if (VIRTUALIZED_HISTORY_ENABLED) return boundMemory();
    for (const id of windows.keys()) {
      if (windows.size <= THREAD_CACHE_MAX_WINDOWS) break;
      forget(id);
    }
  }

  function boundMemory() {
    const kept = trimCachedWindows(app, [...windows.values()].reverse());
    for (const window of windows.values()) if (!kept.has(window)) windows.delete(window.conversationId);
  }

  function keepAsNewest(window: HistoryWindow) {
    holdAsNewest(window);
    persist(window);
  }

  for (const window of takeSingleKeyWindows(userId)) {
    // That record was also the only place of what had not been sent.
    for (const message of window.messages.filter(isUnsentMessage)) {
      app.resource(outbox).keep({ ...message, delivery_status: "failed", upload_progress: undefined }, {});
    }
    keepAsNewest(window);
  }
  readThreadCacheWindows(userId).forEach(holdAsNewest);
  for (const message of allMessages()) importedPreviewGuard.observe(message, false);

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
      const messages = window && change(window.messages, window.kind === "tail");
      if (!messages || messages === window.messages) return;
      const changed = buildHistoryWindow({ ...window, messages, cursor: window.olderCursor });
      windows.set(conversationId, changed);
      persist(changed);
    },
    detachUnlessCurrent(conversationId, chat) {
      const window = windows.get(conversationId);
      if (window?.kind !== "tail") return;
      if (chat && (window.lastMessageId === chat.last_message_id || reachesChatEnd(window.messages, chat))) return;
      windows.set(conversationId, { ...window, kind: "around", lastMessageId: "" });
    },
    invalidateCachedWindow: forget,
    adopt(stored) {
      if (!VIRTUALIZED_HISTORY_ENABLED) return;
      const held = [...windows.values()];
      if (windows.has(stored.conversationId)) return;
      windows.clear();
      for (const window of [stored, ...held]) windows.set(window.conversationId, window);
      boundMemory();
    },
  };
});

/** Of the open chat, or of one that was open lately. */
export function loadedMessages(app: AppRuntime, conversationId: string): readonly Message[] {
  const { openWindow } = app.slice(openConversation).get();
  const window =
    openWindow.conversationId === conversationId ? openWindow : app.resource(threadCache).get(conversationId);
  return window?.messages ?? [];
}

export function clearThreadCache(userId: string) {
  clearStoredWindows(userId);
}
