import { apiListMessages } from "../../core/endpoints/messages.ts";
import type { HistoryCursor } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { findConversation } from "../list/conversationList.ts";
import { currentLogin, type Login } from "../../session/login.ts";
import { compareMessages } from "../messages/messageOrder.ts";
import { historyJournal } from "./historyJournal.ts";
import { historyLoads } from "./historyLoads.ts";
import { isSent, pageReachesChatEnd, withNeighbourPage } from "./historyWindow.ts";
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

  function readPage(login: Login, signal: AbortSignal, cursor: HistoryCursor | null, aroundMessageId?: string) {
    const id = open.get().activeConversationId;
    return app
      .resource(historyJournal)
      .read(id, () => apiListMessages(login.accessToken, id, HISTORY_PAGE_SIZE, cursor, { aroundMessageId, signal }));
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
