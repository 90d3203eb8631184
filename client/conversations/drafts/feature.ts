import { later } from "../../runtime/later.ts";
import type { Effect, Feature } from "../../runtime/runtime.ts";
import { whenLeaving } from "../deferredWrite.ts";
import { openConversation } from "../history/openConversation.ts";
import { type ComposerActions, createComposerActions } from "./composerActions.ts";
import { composerState } from "./composerState.ts";
import { createDraftBinding, type DraftBinding } from "./draftBinding.ts";
import type { DraftMediaHandlers } from "./draftMediaHandlers.ts";
import { draftRepository, draftStore } from "./draftStore.ts";

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    drafts: DraftBinding & ComposerActions;
    draftMedia: DraftMediaHandlers;
  }
}

const keepDraftsOnDevice: Effect = {
  id: "drafts.storage",
  inputs: (app) => [app.account],
  run(app) {
    if (!app.account || typeof document === "undefined") return;
    const store = app.resource(draftStore);
    void app.do.drafts.retryDraftStorage();

    const flush = () => void store.flushAll();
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
    drafts(app) {
      const binding = createDraftBinding(app);
      return { ...binding, ...createComposerActions(app, binding) };
    },
    draftMedia: later(async () => (await import("./draftMediaHandlers.ts")).createDraftMediaHandlers),
  },
  effects: [keepDraftsOnDevice, followOpenConversation, followOpenWindow],

  async forgetUser(app, userId) {
    if (app.account?.userId === userId) {
      app.resource(draftStore).stop();
      app.do.drafts.resetComposer();
    }
    try {
      await app.resource(draftRepository).clearUserDrafts(userId);
    } catch (error) {
      console.warn("[drafts] stored drafts could not be deleted", error);
    }
  },
};
