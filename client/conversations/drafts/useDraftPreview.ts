import { useCallback, useMemo, useSyncExternalStore } from "react";
import { useApp } from "../../runtime/context.ts";
import { formatDraftPreview } from "./composerDraft.ts";
import { draftStore } from "./draftStore.ts";

/**
 * The text of a chat's draft for the list, else of one that waits above the field; null without any. Only the component
 * that asks is redrawn.
 */
export function useDraftPreview(conversationId: string): string | null {
  const store = useApp().resource(draftStore);
  const subscribe = useCallback(
    (listener: () => void) => store.subscribeConversation(conversationId, listener),
    [store, conversationId],
  );
  const draft = useSyncExternalStore(
    subscribe,
    () => store.shownDraft(conversationId) ?? store.draftsOf(conversationId).find(({ place }) => place === "aside"),
  );
  return useMemo(() => (draft ? formatDraftPreview(draft) : null), [draft]);
}
