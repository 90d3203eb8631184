import { defineResource } from "../../runtime/runtime.ts";
import { composerState } from "./composerState.ts";
import { ConversationDraftStore } from "./ConversationDraftStore.ts";
import { type DraftRepository, IndexedDbDraftRepository } from "./IndexedDbDraftRepository.ts";

export const draftRepository = defineResource(
  "draftRepository",
  "device",
  (): DraftRepository => new IndexedDbDraftRepository(),
);

export const draftStore = defineResource("draftStore", "account", (app) => {
  const store = new ConversationDraftStore(app.account?.userId ?? "", app.resource(draftRepository), {
    onStorageError: (draftStorageError) => app.slice(composerState).set({ draftStorageError }),
    onStorageWarning: (draftStorageWarning) => app.slice(composerState).set({ draftStorageWarning }),
  });
  app.account?.signal.addEventListener("abort", () => {
    void store.flushAll();
    store.stop();
  });
  return store;
});
