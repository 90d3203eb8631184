import { VIRTUALIZED_HISTORY_ENABLED } from "../../core/config/buildSettings.ts";
import { apiListMessages } from "../../core/endpoints/messages.ts";
import type { HistoryCursor, Message } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { findConversation } from "../list/conversationList.ts";
import { currentLogin, type Login } from "../../session/login.ts";
import { compareMessages } from "../messages/messageOrder.ts";
import { expectHistoryPage } from "../storedHistory/storedHistory.ts";
import { readStoredPage, recheckStoredMessages } from "../storedHistory/storedPages.ts";
import { historyJournal } from "./historyJournal.ts";
import { historyLoads } from "./historyLoads.ts";
import { isSent, olderPageCursor, pageReachesChatEnd, withNeighbourPage } from "./historyWindow.ts";
import { cursorFromPage, HISTORY_PAGE_SIZE } from "./initialWindow.ts";
import { openConversation } from "./openConversation.ts";
import { acceptPage, rememberStretch } from "./windowLoading.ts";

export interface PagingHandlers {
  /** Does nothing while a page is on its way, or at the start of the history. */
  loadOlderMessages(): Promise<void>;
  cancelOlderPageRequest(): void;
  /** Loads on from the end of a window that stops before the chat does. */
  loadNewerMessages(): Promise<void>;
  cancelNewerPageRequest(): void;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    paging: PagingHandlers;
  }
}

export function createPagingHandlers(app: AppRuntime): PagingHandlers {
  const open = app.slice(openConversation);
  const loads = () => app.resource(historyLoads);

  async function readPage(login: Login, signal: AbortSignal, cursor: HistoryCursor | null, aroundMessageId?: string) {
    const id = open.get().activeConversationId;
    const keepPage = VIRTUALIZED_HISTORY_ENABLED && expectHistoryPage(app, id);
    const read = await app
      .resource(historyJournal)
      .read(id, () => apiListMessages(login.accessToken, id, HISTORY_PAGE_SIZE, cursor, { aroundMessageId, signal }));
    if (keepPage) void keepPage(read.page, cursor ? { kind: "before", before: cursor } : { kind: "around" });
    return read;
  }

  /** Tells whether the device had the page. */
  async function showStoredOlderPage(cursor: HistoryCursor, signal: AbortSignal): Promise<boolean> {
    const { conversationId } = open.get().openWindow;
    const stored = await readStoredPage(app, conversationId, "before", cursor);
    if (!stored || signal.aborted) return false;
    const { openWindow } = open.get();
    const messages = withNeighbourPage(openWindow.messages, stored.messages);
    loads().showsCachedWindow = false;
    open.set({ openWindow: { ...openWindow, messages, cursor: stored.cursor }, loadingOlderMessages: false });
    void recheckStoredMessages(app, stored.messages);
    return true;
  }

  async function showStoredNewerPage(from: Message, signal: AbortSignal): Promise<boolean> {
    const { conversation_id: id } = from;
    const place = olderPageCursor(from);
    const stored = place && (await readStoredPage(app, id, "after", place));
    if (!stored || signal.aborted) return false;
    const { openWindow } = open.get();
    const chat = findConversation(app, id);
    const reachesEnd = pageReachesChatEnd(stored.messages, chat, chat);
    const messages = withNeighbourPage(openWindow.messages, stored.messages);
    open.set({ openWindow: { ...openWindow, messages }, hasNewerHistory: !reachesEnd, historyLoadError: "" });
    void recheckStoredMessages(app, stored.messages);
    return true;
  }

  return {
    async loadOlderMessages() {
      const login = currentLogin(app);
      const running = loads();
      const { conversationId, cursor } = open.get().openWindow;
      if (!login || !cursor || running.older) return;
      const abort = (running.older = new AbortController());
      open.set({ loadingOlderMessages: true, historyLoadError: "" });
      try {
        if (VIRTUALIZED_HISTORY_ENABLED && (await showStoredOlderPage(cursor, abort.signal))) return;
        const { page, replayHistoryJournal } = await readPage(login, abort.signal, cursor);
        if (abort.signal.aborted || !login.isCurrent()) return;
        const older = replayHistoryJournal(acceptPage(app, conversationId, page), false).filter(isSent);
        const { openWindow } = open.get();
        const messages = withNeighbourPage(openWindow.messages, older);
        running.showsCachedWindow = false;
        open.set({
          openWindow: { ...openWindow, messages, cursor: cursorFromPage(page) },
          loadingOlderMessages: false,
        });
      } catch (error) {
        if (abort.signal.aborted || !login.isCurrent()) return;
        console.warn("[thread] failed to load older messages", conversationId, String(error));
        open.set({ historyLoadError: "Не удалось загрузить предыдущие сообщения", loadingOlderMessages: false });
      } finally {
        if (running.older === abort) running.older = null;
      }
    },

    cancelOlderPageRequest() {
      loads().older?.abort();
      loads().older = null;
      open.set({ loadingOlderMessages: false });
    },

    async loadNewerMessages() {
      const login = currentLogin(app);
      const running = loads();
      const { activeConversationId: conversationId, hasNewerHistory } = open.get();
      const from = open.get().openWindow.messages.findLast(isSent);
      if (!login || !from || !hasNewerHistory || running.newer || running.destination) return;
      const chat = findConversation(app, conversationId);
      const abort = (running.newer = new AbortController());
      try {
        if (VIRTUALIZED_HISTORY_ENABLED && (await showStoredNewerPage(from, abort.signal))) return;
        // The server pages backwards only, so the way forward is the later half of the page around the last message.
        const { page, replayHistoryJournal } = await readPage(login, abort.signal, null, from.id);
        if (abort.signal.aborted || !login.isCurrent()) return;
        const newer = acceptPage(app, conversationId, page).filter((message) => compareMessages(message, from) > 0);
        const reachesEnd = newer.length === 0 || pageReachesChatEnd(newer, chat, findConversation(app, conversationId));
        const { openWindow } = open.get();
        const messages = withNeighbourPage(openWindow.messages, replayHistoryJournal(newer, reachesEnd));
        open.set({ openWindow: { ...openWindow, messages }, hasNewerHistory: !reachesEnd, historyLoadError: "" });
        rememberStretch(app, conversationId, { messages, cursor: openWindow.cursor, reachesEnd });
      } catch (error) {
        if (abort.signal.aborted || !login.isCurrent()) return;
        console.warn("[thread] failed to load newer messages", conversationId, String(error));
        open.set({ historyLoadError: "Не удалось загрузить следующие сообщения" });
      } finally {
        if (running.newer === abort) running.newer = null;
      }
    },

    cancelNewerPageRequest() {
      loads().newer?.abort();
      loads().newer = null;
    },
  };
}
