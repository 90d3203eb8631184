import { importedPreviewGuard } from "../../core/importedPreviews/ImportedMediaPreviewGuard.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { isUnsentMessage, type Message } from "../../records/message.ts";
import { defineResource } from "../../runtime/runtime.ts";
import { currentUserId } from "../../session/login.ts";
import { deferredWrites } from "../deferredWrite.ts";
import { outbox } from "../sending/outbox.ts";
import type { MessageChange } from "./historyJournal.ts";
import { buildHistoryWindow, reachesChatEnd, type HistoryWindow } from "./historyWindow.ts";
import {
  clearStoredWindows,
  readStoredWindows,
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
}

const THREAD_CACHE_MAX_WINDOWS = 60;

/** The windows of the chats opened last. They live in memory, and reach the storage when there is time. */
export const threadCache = defineResource("threadCache", "account", (app): ThreadCache => {
  const userId = currentUserId(app);
  // In the order of their last use.
  const windows = new Map<string, HistoryWindow>();
  const allMessages = () => [...windows.values()].flatMap((window) => window.messages);

  function persist(conversationId: string) {
    const write = () => {
      const window = windows.get(conversationId);
      const ids = [...windows.keys()];
      if (window) storeWindow(userId, window, ids.slice(0, ids.indexOf(conversationId)));
    };
    app.resource(deferredWrites).request(write, `history:${conversationId}`);
  }

  function forget(conversationId: string) {
    windows.delete(conversationId);
    removeStoredWindow(userId, conversationId);
  }

  function holdAsNewest(window: HistoryWindow) {
    windows.delete(window.conversationId);
    windows.set(window.conversationId, window);
    for (const id of windows.keys()) {
      if (windows.size <= THREAD_CACHE_MAX_WINDOWS) break;
      forget(id);
    }
  }

  function keepAsNewest(window: HistoryWindow) {
    holdAsNewest(window);
    persist(window.conversationId);
  }

  for (const window of takeSingleKeyWindows(userId)) {
    // That record was also the only place of what had not been sent.
    for (const message of window.messages.filter(isUnsentMessage)) {
      app.resource(outbox).keep({ ...message, delivery_status: "failed", upload_progress: undefined }, {});
    }
    keepAsNewest(window);
  }
  readStoredWindows(userId).forEach(holdAsNewest);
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
      windows.set(conversationId, buildHistoryWindow({ ...window, messages, cursor: window.olderCursor }));
      persist(conversationId);
    },
    detachUnlessCurrent(conversationId, chat) {
      const window = windows.get(conversationId);
      if (window?.kind !== "tail") return;
      if (chat && (window.lastMessageId === chat.last_message_id || reachesChatEnd(window.messages, chat))) return;
      windows.set(conversationId, { ...window, kind: "around", lastMessageId: "" });
    },
    invalidateCachedWindow: forget,
  };
});

export function clearThreadCache(userId: string) {
  clearStoredWindows(userId);
}
