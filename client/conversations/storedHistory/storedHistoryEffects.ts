import type { AppRuntime, Effect } from "../../runtime/runtime.ts";
import { currentUserId } from "../../session/login.ts";
import { whenLeaving } from "../deferredWrite.ts";
import { clearStoredWindows, readThreadCacheWindows } from "../history/storedWindows.ts";
import { threadCache } from "../history/threadCache.ts";
import { boundOpenWindowEffect } from "./memoryBound.ts";
import { withStoredHistory } from "./storedHistory.ts";
import { readStoredWindow } from "./storedPages.ts";

/** The chats that were open last are in memory before anyone clicks. */
const loadStoredWindowsEffect: Effect = {
  id: "conversations.loadStoredWindows",
  inputs: (app) => [app.account],
  run(app) {
    if (app.account) void loadStoredWindows(app);
  },
};

const saveHistoryOnLeavingEffect: Effect = {
  id: "conversations.saveHistoryOnLeaving",
  inputs: () => [],
  run: (app) => whenLeaving(() => void withStoredHistory(app, (history) => history.flush())),
};

export const storedHistoryEffects = [loadStoredWindowsEffect, saveHistoryOnLeavingEffect, boundOpenWindowEffect];

async function loadStoredWindows(app: AppRuntime) {
  const { account } = app;
  await withStoredHistory(app, (history, userId) => history.clearOthers(userId));
  await importLegacy(app);
  const ids = await withStoredHistory(app, (history, userId) => history.recentConversationIds(userId));
  for (const id of ids ?? []) {
    if (app.account !== account) return;
    // One by one, so that nothing that happens meanwhile is missed.
    const window = await readStoredWindow(app, id);
    if (window && app.account === account) app.resource(threadCache).adopt(window);
  }
}

/** A build that kept no history had its windows in a storage of their own. */
async function importLegacy(app: AppRuntime) {
  const userId = currentUserId(app);
  const windows = readThreadCacheWindows(userId);
  if (windows.length === 0) return;
  const isKept = await withStoredHistory(app, async (history) => {
    for (const window of windows) {
      // Older than any page: whatever the server has said or will say holds.
      for (const message of window.messages)
        history.tell(userId, window.conversationId, { id: message.id, copy: message }, 1);
      history.rememberWindow(userId, window);
    }
    return history.flush();
  });
  if (isKept) clearStoredWindows(userId);
}
