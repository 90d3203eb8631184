import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { createAccountTimer } from "../../runtime/accountTimer.ts";
import { publicServiceTarget } from "../display/serviceChats.ts";
import { mergeHistoryWindow, resolveCachedWindowTarget } from "../history/historyWindow.ts";
import { historyIntentKey } from "../history/initialWindow.ts";
import { openConversation } from "../history/openConversation.ts";
import { threadCache } from "../history/threadCache.ts";
import { loadInitialHistoryWindow, prefetchInFlight, rememberStretch } from "../history/windowLoading.ts";
import { findConversation, resolveOpenConversationId } from "../list/conversationList.ts";
import { currentLogin } from "../../session/login.ts";

/** A pointer that rests on a row will probably click it: its messages are fetched meanwhile, one chat at a time. */
export interface PrefetchHandlers {
  schedulePrefetchConversation(entryId: string): void;
  cancelPrefetchConversation(entryId: string): void;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    prefetch: PrefetchHandlers;
  }
}

const REST_MS = 120;
const INTENT = { ensureUnreadBoundary: true };

const hover = defineResource("hoveredEntry", "account", (app) => ({ entryId: "", timer: createAccountTimer(app) }));

export function createPrefetchHandlers(app: AppRuntime): PrefetchHandlers {
  const isOpen = (id: string) => app.slice(openConversation).get().activeConversationId === id;

  async function prefetchHoveredConversation() {
    const hovered = app.resource(hover);
    const flight = app.resource(prefetchInFlight);
    if (flight.current || hovered.timer.pending || !hovered.entryId) return;
    const conversationId = resolveOpenConversationId(app, hovered.entryId);
    hovered.entryId = "";
    const login = currentLogin(app);
    const chat = findConversation(app, conversationId);
    const cache = app.resource(threadCache);
    if (!login || !chat || isOpen(conversationId) || publicServiceTarget(chat)) return;
    if (resolveCachedWindowTarget(cache.get(conversationId), chat)) return;

    const window = loadInitialHistoryWindow(app, login, conversationId, INTENT);
    flight.current = { intentKey: historyIntentKey(conversationId, chat, INTENT), window };
    // Nobody is waiting for it; opening the chat loads it again and reports what goes wrong.
    const loaded = await window.catch(() => null);
    flight.current = null;
    if (!login.isCurrent()) return;
    if (loaded && !isOpen(conversationId) && findConversation(app, conversationId)) {
      const cached = { messages: cache.get(conversationId)?.messages ?? [], cursor: null };
      rememberStretch(app, conversationId, { ...loaded, ...mergeHistoryWindow(cached, loaded, true) });
    }
    await prefetchHoveredConversation();
  }

  return {
    schedulePrefetchConversation(entryId) {
      const hovered = app.resource(hover);
      hovered.entryId = entryId;
      hovered.timer.start(REST_MS, () => void prefetchHoveredConversation());
    },
    cancelPrefetchConversation(entryId) {
      const hovered = app.resource(hover);
      if (hovered.entryId !== entryId) return;
      hovered.entryId = "";
      hovered.timer.cancel();
    },
  };
}
