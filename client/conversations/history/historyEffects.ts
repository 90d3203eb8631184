import { importedPreviewGuard } from "../../core/importedPreviews/ImportedMediaPreviewGuard.ts";
import { hasImportedVideoPreviews } from "../../core/importedPreviews/videoPreviews.ts";
import type { Effect } from "../../runtime/runtime.ts";
import { currentSessionKey } from "../../session/sessionState.ts";
import { isAdmitted } from "../../session/terms/termsState.ts";
import { deferredWrites, whenIdle, whenLeaving } from "../deferredWrite.ts";
import { conversationList } from "../list/conversationList.ts";
import { currentUserId, isConnected } from "../../session/login.ts";
import { threadCache } from "./threadCache.ts";

export const bindPreviewGuardEffect: Effect = {
  id: "conversations.bindPreviewGuard",
  inputs: (app) => [app.account],
  run: (app) => importedPreviewGuard.setAccount(currentUserId(app)),
};

/** Also the first reading of the stored windows, which is slow enough to be felt: after the list, before a click. */
export const tendThreadCacheEffect: Effect = {
  id: "conversations.tendThreadCache",
  inputs: (app) => [app.slice(conversationList).get().listLoaded, isConnected(app)],
  run(app) {
    if (!app.slice(conversationList).get().listLoaded || !isConnected(app)) return;
    const repair = new AbortController();
    whenIdle(() => {
      if (repair.signal.aborted || !app.resource(threadCache).allMessages().some(hasImportedVideoPreviews)) return;
      import("./importedRepair.ts").then(
        ({ repairImportedCachedMessages }) => repairImportedCachedMessages(app, repair.signal),
        (error: unknown) => console.warn("[thread] the repair of imported messages did not load", error),
      );
    });
    return () => repair.abort();
  },
};

export const saveOnLeavingEffect: Effect = {
  id: "conversations.saveOnLeaving",
  inputs: () => [],
  run: (app) => whenLeaving(() => app.resource(deferredWrites).flush()),
};

/** A changed session means a new socket, and an event can fall between the two. */
export const sessionRefreshEffect: Effect = {
  id: "conversations.refreshHistoryForSession",
  inputs: (app) => [isAdmitted(app), currentSessionKey(app)],
  run(app) {
    if (!isAdmitted(app)) return;
    void app.do.history.refreshConversationMessages();
    return () => {
      // The page of a session that has ended is dropped unseen, so nothing else would end its request.
      if (!isAdmitted(app)) app.do.paging.cancelOlderPageRequest();
    };
  },
};
