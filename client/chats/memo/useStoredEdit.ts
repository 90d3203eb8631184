import { useEffect } from "react";
import { readStoredJson, typedKey, writeStored } from "../../core/storage/webStorage.ts";
import { useApp } from "../../runtime/context.ts";
import { defineResource } from "../../runtime/runtime.ts";
import { currentUserId } from "../../session/login.ts";
import { changeMemo, type MemoEdit } from "./memoState.ts";

/** The chats whose edit is on the device because of this page. Any other there is an earlier page's, or another tab's. */
const storedEdits = defineResource("storedMemoEdits", "account", () => new Set<string>());

/** An unsaved text outlives the page that it was typed in. */
export function useStoredEdit(conversationId: string, edit: MemoEdit | undefined): void {
  const app = useApp();
  useEffect(() => {
    if (!app.account) return;
    const key = typedKey(currentUserId(app), `memo:${conversationId}`);
    const stored = app.resource(storedEdits);
    if (edit) {
      stored.add(conversationId);
      writeStored(key, JSON.stringify(edit));
    } else if (stored.delete(conversationId)) {
      writeStored(key, null);
    } else {
      const found = readStoredJson(key) as MemoEdit | undefined;
      if (found) changeMemo(app, conversationId, { edit: found, mode: "edit" });
    }
  }, [app, conversationId, edit]);
}
