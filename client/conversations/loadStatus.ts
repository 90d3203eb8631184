import type { AppRuntime } from "../runtime/runtime.ts";
import type { RefreshKey } from "../frame/realtime/realtimeLink.ts";
import { createAccountTimer } from "../runtime/accountTimer.ts";
import type { HistoryLoadStatus } from "./list/conversationList.ts";
import { isTransientRequestError } from "./loadFailure.ts";

export interface LoadStatusTracker {
  /** Only the load begun last reports its end. */
  begin(key: RefreshKey): { finish(): void; fail(error: unknown): void };
  reset(): void;
}

const SLOW_LOAD_MS = 3000;

/** Says "loading" only of a slow load, and asks for another try after a failure that may pass. */
export function trackLoadStatus(app: AppRuntime, show: (status: HistoryLoadStatus) => void): LoadStatusTracker {
  const slow = createAccountTimer(app);
  let latest = 0;
  let failedBefore = false;

  function settle(status: "idle" | "stale") {
    latest++;
    slow.cancel();
    failedBefore = status === "stale";
    show(status);
  }

  return {
    begin(key) {
      const load = ++latest;
      if (!slow.pending) slow.start(SLOW_LOAD_MS, () => show(failedBefore ? "retrying" : "loading"));
      return {
        finish() {
          if (load !== latest) return;
          settle("idle");
          app.do.realtime.dropRefresh(key);
        },
        fail(error) {
          if (load !== latest) return;
          settle(isTransientRequestError(error) ? "stale" : "idle");
          if (failedBefore) app.do.realtime.scheduleRefresh(key);
        },
      };
    },
    reset: () => settle("idle"),
  };
}
