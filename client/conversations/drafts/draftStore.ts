import { DRAFTS_ENABLED } from "../../core/config/buildSettings.ts";
import { announce } from "../../runtime/announce.ts";
import { defineResource } from "../../runtime/runtime.ts";
import { currentSession } from "../../session/sessionState.ts";
import { conversationOfDraft, draftId } from "./composerDraft.ts";
import { composerState, warnOfStorage } from "./composerState.ts";
import { ConversationDraftStore, type StoredDrafts } from "./ConversationDraftStore.ts";
import { type DraftRepository, IndexedDbDraftRepository } from "./IndexedDbDraftRepository.ts";

declare module "../../runtime/runtime.ts" {
  interface Announcements {
    /** It was sent, emptied or given up. The chat's own draft edits no message. */
    draftRemoved: { conversationId: string; editingMessageId: string };
  }
}

export const draftRepository = defineResource(
  "draftRepository",
  "device",
  (): DraftRepository => new IndexedDbDraftRepository(),
);

/** A build without drafts keeps what is written only for as long as the page lives. */
const NOTHING_STORED: StoredDrafts = {
  loadUserDrafts: async () => [],
  putDraft: async () => {},
  deleteDraft: async () => {},
};

export const draftStore = defineResource("draftStore", "account", (app) => {
  const stored = DRAFTS_ENABLED ? app.resource(draftRepository) : NOTHING_STORED;
  const store = new ConversationDraftStore(app.account?.userId ?? "", stored, {
    onStorageError: (draftStorageError) => app.slice(composerState).set({ draftStorageError }),
    onStorageWarning: (warning) => warnOfStorage(app, warning),
    onDraftsRead(ids) {
      const openId = app.slice(composerState).get().composerDraftConversationId;
      if (ids.some((id) => conversationOfDraft(id) === openId)) app.do.drafts.loadDraftIntoComposer(openId);
    },
    onDraftRemoved(id) {
      const conversationId = conversationOfDraft(id);
      if (id === draftId(conversationId, "forward")) return;
      const editingMessageId = id.slice(draftId(conversationId, "edit").length);
      announce(app, "draftRemoved", { conversationId, editingMessageId });
    },
  });
  app.account?.signal.addEventListener("abort", () => {
    if (currentSession(app)) void store.flushAll();
    store.stop();
  });
  return store;
});
