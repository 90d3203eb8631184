import { isDesktop } from "../core/desktop/bridge.ts";
import { jitteredDelay } from "../core/scheduling/backoff.ts";
import { startPeriodicTask } from "../core/scheduling/periodicTask.ts";
import type { Effect } from "../runtime/runtime.ts";
import { isAdmitted } from "../session/terms/termsState.ts";
import { layout } from "../frame/layout/layoutState.ts";
import { isConnected } from "../session/login.ts";
import { refreshFoldersAndChannels } from "./folders/folderLoading.ts";
import { refreshAllSpaceFolders } from "./spaceFolders/spaceFolderLoading.ts";

const BROWSER_REFRESH_MS = 30_000;

/** While no events come, asking again and again keeps the list and the open chat current. */
export const disconnectedPollEffect: Effect = {
  id: "conversations.pollWhileDisconnected",
  inputs: (app) => [isAdmitted(app), isConnected(app)],
  run(app) {
    if (!isAdmitted(app) || isConnected(app)) return;
    const { listLoading, history } = app.do;
    const polls = [
      () => Promise.all([listLoading.refreshSpaces(), refreshFoldersAndChannels(app), refreshAllSpaceFolders(app)]),
      () => history.refreshAfterOutage(false),
    ].map((poll) => startPeriodicTask(poll, pollPauseMs, { immediate: false }));
    return () => polls.forEach((poll) => poll.stop());
  },
};

/** A browser tab is not told when the computer wakes, and its socket may be dead without knowing it. */
export const browserRefreshEffect: Effect = {
  id: "conversations.browserRefresh",
  inputs: (app) => [isAdmitted(app), isConnected(app), app.slice(layout).get().isBackground],
  run(app) {
    if (isDesktop() || !isAdmitted(app) || !isConnected(app) || app.slice(layout).get().isBackground) return;
    const refreshForegroundData = () =>
      Promise.all([
        app.do.listLoading.refreshConversationList({ fresh: true }),
        app.do.history.refreshConversationMessages({ fresh: true }),
      ]);
    const task = startPeriodicTask(refreshForegroundData, BROWSER_REFRESH_MS, { immediate: false });
    return () => task.stop();
  },
};

function pollPauseMs(): number {
  return jitteredDelay(isPageHidden() ? 15_000 : 4000);
}

export function isPageHidden(): boolean {
  return globalThis.document?.visibilityState === "hidden";
}
