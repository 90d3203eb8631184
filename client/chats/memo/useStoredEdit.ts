import { useEffect } from "react";
import { readStoredJson, typedKey, writeStored } from "../../core/storage/webStorage.ts";
import { useApp } from "../../runtime/context.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";
import { currentUserId } from "../../session/login.ts";
import { changeMemo, memos, type MemoEdit } from "./memoState.ts";

/** The chats whose edit is on the device because of this page. Any other there is an earlier page's, or another tab's. */
const storedEdits = defineResource("storedMemoEdits", "account", (app) => {
  const chats = new Set<string>();
  // A save may end after its page was left.
  const stop = app.slice(memos).store.subscribe(({ byChat }) => {
    for (const id of chats) if (!byChat[id]?.edit && chats.delete(id)) writeStored(editKey(app, id), null);
  });
  app.account?.signal.addEventListener("abort", stop);
  return chats;
});

/** An unsaved text outlives the page that it was typed in. */
export function useStoredEdit(conversationId: string, edit: MemoEdit | undefined): void {
  const app = useApp();
  useEffect(() => {
    if (!app.account) return;
    const stored = app.resource(storedEdits);
    if (edit) {
      stored.add(conversationId);
      writeStored(editKey(app, conversationId), JSON.stringify(edit));
    } else {
      const found = readStoredJson(editKey(app, conversationId)) as MemoEdit | undefined;
      if (found) changeMemo(app, conversationId, { edit: found, mode: "edit" });
    }
  }, [app, conversationId, edit]);
}

function editKey(app: AppRuntime, conversationId: string): string {
  return typedKey(currentUserId(app), `memo:${conversationId}`);
}
