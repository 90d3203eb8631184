import { useCallback, useMemo, useSyncExternalStore } from "react";
import { useApp } from "../../runtime/context.ts";
import { formatDraftPreview } from "./composerDraft.ts";
import { unsavedCorrections } from "./draftBinding.ts";
import { draftStore } from "./draftStore.ts";

/**
 * The text of a chat's draft for the list, else of a correction that was not saved; null without any. Only the component
 * that asks is redrawn.
 */
export function useDraftPreview(conversationId: string): string | null {
  const app = useApp();
  const store = app.resource(draftStore);
  const subscribe = useCallback(
    (listener: () => void) => store.subscribeConversation(conversationId, listener),
    [store, conversationId],
  );
  const draft = useSyncExternalStore(
    subscribe,
    () => store.shownDraft(conversationId) ?? unsavedCorrections(app, conversationId)[0],
  );
  return useMemo(() => (draft ? formatDraftPreview(draft) : null), [draft]);
}
