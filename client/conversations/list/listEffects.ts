import { isDesktop } from "../../core/desktop/bridge.ts";
import { apiEnsureSavedMessages } from "../../core/endpoints/conversations.ts";
import type { AppRuntime, Effect } from "../../runtime/runtime.ts";
import { currentSessionKey } from "../../session/sessionState.ts";
import { isAdmitted } from "../../session/terms/termsState.ts";
import { layout } from "../../frame/layout/layoutState.ts";
import { deferredWrites, whenIdle } from "../deferredWrite.ts";
import { refreshPersonalFolders } from "../folders/folderLoading.ts";
import { openConversation } from "../history/openConversation.ts";
import { isUnanswered } from "../loadFailure.ts";
import { currentLogin, currentUserId, isConnected } from "../../session/login.ts";
import { conversationList } from "./conversationList.ts";
import { listLoads } from "./listLoading.ts";
import { readOfflineCache, writeOfflineCache } from "../../core/storage/offlineCache.ts";

/** On the desktop the list of the last run shows at once, and follows the live one when there is time. */
export const offlineListEffect: Effect = {
  id: "conversations.offlineList",
  inputs: (app) => [app.account],
  run(app) {
    const userId = currentUserId(app);
    if (!userId || !isDesktop()) return;
    const list = app.slice(conversationList);
    if (list.get().revision === 0) {
      const stored = readOfflineCache(userId).conversations ?? [];
      app.do.conversations.setConversations(stored);
      list.set({ listRestored: stored.length > 0 });
    }
    const writes = app.resource(deferredWrites);
    const write = () => writeOfflineCache(userId, { conversations: list.get().conversations });
    return list.store.subscribe((now, before) => {
      if (now.listLoaded && (now.revision !== before.revision || !before.listLoaded)) writes.request(write);
    });
  },
};

export const startLoadsEffect: Effect = {
  id: "conversations.startLoads",
  inputs: (app) => [isAdmitted(app), currentSessionKey(app)],
  run(app) {
    if (!isAdmitted(app)) return;
    const loads = app.resource(listLoads);
    const isAsked = loads.askedAhead?.isCurrent() && !loads.listFailure;
    // A new session deserves a try of its own, whatever became of the last one's.
    Object.assign(loads, { askedAhead: null, listFailure: null });
    app.slice(conversationList).set({ listError: "" });
    if (!isAsked) void app.do.listLoading.refreshConversationList();
    void app.do.listLoading.refreshSpaces();
    // Left to the next start when it fails: the saved messages also come into being when they are first opened.
    ensureSavedMessages(app).catch(() => {});
  },
};

export const foregroundCatchUpEffect: Effect = {
  id: "conversations.foregroundCatchUp",
  // Not when the socket goes: a server that restarts would have the lists of all its users to read at that moment.
  inputs: (app) => [isAdmitted(app), app.slice(layout).get().isBackground],
  run(app) {
    if (!isAdmitted(app) || app.slice(layout).get().isBackground) return;
    const pauseMs = !isDesktop() ? 1500 : isConnected(app) ? 60_000 : 15_000;
    if (Date.now() - app.resource(listLoads).lastListLoadAt < pauseMs) return;
    void app.do.listLoading.refreshConversationList();
    // No event tells of a folder that was changed on another device.
    void refreshPersonalFolders(app);
  },
};

/** A first socket replays nothing, so what was read before it opened is read once more, after the list has been painted. */
export const socketGapEffect: Effect = {
  id: "conversations.closeSocketGap",
  inputs: (app) => [isAdmitted(app), isConnected(app)],
  run(app) {
    const loads = app.resource(listLoads);
    if (!isAdmitted(app) || !isConnected(app)) return;
    // An open socket shows that the network is back: no need to sit out the pause that its loss began.
    if (isUnanswered(loads.listFailure)) loads.listFailure = null;
    const open = app.slice(openConversation);
    const hasOpenChat = open.get().activeConversationId !== "";
    const link = new AbortController();
    function readAgain() {
      // After a reconnection the general catch-up does it.
      if (link.signal.aborted || !loads.precedesSocket || open.get().missedAt) return;
      void app.do.listLoading.refreshConversationListAnew({ fresh: true });
      if (hasOpenChat) void app.do.history.refreshConversationMessages({ fresh: true });
    }
    void Promise.resolve(loads.flight?.done).then(() => whenIdle(readAgain));
    return () => link.abort();
  },
};

/** The list is the slowest answer of a start: it travels beside the profile instead of after it. */
export function askForListAhead(app: AppRuntime) {
  app.resource(listLoads).askedAhead = currentLogin(app);
  void app.do.listLoading.refreshConversationList();
}

async function ensureSavedMessages(app: AppRuntime) {
  const login = currentLogin(app);
  if (!login) return;
  const saved = await apiEnsureSavedMessages(login.accessToken);
  await app.resource(listLoads).flight?.done;
  if (login.isCurrent() && !app.slice(conversationList).get().byId.has(saved.id)) {
    app.do.conversations.upsertConversation(saved);
  }
}
