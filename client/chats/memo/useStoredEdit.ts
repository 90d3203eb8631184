import { useEffect } from "react";
import { StoredText } from "../../core/storage/StoredText.ts";
import { typedKey } from "../../core/storage/webStorage.ts";
import { useApp } from "../../runtime/context.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";
import { currentUserId } from "../../session/login.ts";
import { changeMemo, chatMemo, memos, type MemoEdit } from "./memoState.ts";

/** By chat, the edits that are on the device because of this page. */
const storedEdits = defineResource("storedMemoEdits", "account", (app) => {
  const copies = new Map<string, StoredText>();
  // A save may end after its page was left.
  const stop = app.slice(memos).store.subscribe(({ byChat }) => {
    for (const [id, copy] of copies) if (!byChat[id]?.edit) copy.write(null);
  });
  app.account?.signal.addEventListener("abort", stop);
  return copies;
});

/** An unsaved text outlives the page that it was typed in. */
export function useStoredEdit(conversationId: string, edit: MemoEdit | undefined): void {
  const app = useApp();
  useEffect(() => {
    if (!app.account || chatMemo(app, conversationId).edit) return;
    const found = copyOf(app, conversationId).json as MemoEdit | undefined;
    if (found) changeMemo(app, conversationId, { edit: found, mode: "edit" });
  }, [app, conversationId]);
  useEffect(() => {
    if (!app.account || !edit) return;
    copyOf(app, conversationId).write(JSON.stringify(edit));
  }, [app, conversationId, edit]);
}

function copyOf(app: AppRuntime, conversationId: string): StoredText {
  const copies = app.resource(storedEdits);
  const key = typedKey(currentUserId(app), `memo:${conversationId}`);
  const copy = copies.get(conversationId) ?? new StoredText(key, app.account?.signal);
  copies.set(conversationId, copy);
  return copy;
}
