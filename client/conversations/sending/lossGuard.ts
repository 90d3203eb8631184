import { readStored } from "../../core/storage/webStorage.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";
import { currentUserId } from "../../session/login.ts";
import { composerState } from "../drafts/composerState.ts";
import { draftStore } from "../drafts/draftStore.ts";
import { outbox, unsentKey } from "./outbox.ts";

/** Has the browser ask before a reload or a closed tab takes what a full device has not stored. */
export const lossGuard = defineResource("lossGuard", "account", (app) => {
  const ask = (event: Event) => {
    if (hasLooseDraft(app) || hasLooseMessage(app)) event.preventDefault();
  };
  globalThis.window?.addEventListener("beforeunload", ask, { signal: app.account?.signal });
});

function hasLooseDraft(app: AppRuntime): boolean {
  const { draftStorageError } = app.slice(composerState).get();
  return draftStorageError !== "" && app.resource(draftStore).draftsUnder("").length > 0;
}

function hasLooseMessage(app: AppRuntime): boolean {
  const unsent = app.resource(outbox);
  return unsent.requestIds.some(
    (id) => !unsent.get(id)?.inMemoryOnly && readStored(unsentKey(currentUserId(app), id)) === null,
  );
}
