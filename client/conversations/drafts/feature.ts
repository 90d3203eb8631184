import { later } from "../../runtime/later.ts";
import type { Effect, Feature } from "../../runtime/runtime.ts";
import { whenLeaving } from "../deferredWrite.ts";
import { currentSession } from "../../session/sessionState.ts";
import { openConversation } from "../history/openConversation.ts";
import { type ComposerHandlers, createComposerHandlers } from "./composerHandlers.ts";
import { composerState } from "./composerState.ts";
import type { DraftMediaHandlers } from "./draftMediaHandlers.ts";
import { draftRepository, draftStore } from "./draftStore.ts";

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    drafts: ComposerHandlers;
    draftMedia: DraftMediaHandlers;
  }
}

const keepDraftsOnDevice: Effect = {
  id: "drafts.storage",
  inputs: (app) => [app.account, currentSession(app) !== null],
  run(app) {
    if (!currentSession(app) || typeof document === "undefined") return;
    const store = app.resource(draftStore);
    void app.do.drafts.retryDraftStorage();

    const flush = () => {
      // A sign-out has deleted what the device kept.
      if (currentSession(app)) void store.flushAll();
    };
    const stop = whenLeaving(flush);
    return () => {
      stop();
      flush();
    };
  },
};

const followOpenConversation: Effect = {
  id: "drafts.openConversation",
  inputs: (app) => [
    app.slice(openConversation).get().activeConversationId,
    app.slice(composerState).get().composerDraftConversationId,
  ],
  run(app) {
    const { activeConversationId } = app.slice(openConversation).get();
    if (activeConversationId === app.slice(composerState).get().composerDraftConversationId) return;
    app.do.drafts.loadDraftIntoComposer(activeConversationId);
  },
};

const followOpenWindow: Effect = {
  id: "drafts.openWindow",
  inputs: (app) => [app.slice(openConversation).get().openWindow.messages],
  run: (app) => app.do.drafts.reconcileWithOpenWindow(),
};

export const draftsFeature: Feature = {
  handlers: {
    drafts: createComposerHandlers,
    draftMedia: later(async () => (await import("./draftMediaHandlers.ts")).createDraftMediaHandlers),
  },
  effects: [keepDraftsOnDevice, followOpenConversation, followOpenWindow],

  async forgetUser(app, userId) {
    try {
      await app.resource(draftRepository).clearUserDrafts(userId);
    } catch (error) {
      console.warn("[drafts] not deleted", error);
    }
  },
};
