import type { AppRuntime } from "../../runtime/runtime.ts";
import { createAccountTimer } from "../../runtime/accountTimer.ts";
import { openConversation } from "./openConversation.ts";

export interface LoadingIndicator {
  beginHistoryLoadingIndicator(): void;
  finishHistoryLoadingIndicator(): void;
  /** Stops the timers; whoever calls it sets the flags. */
  clearHistoryLoadingTimers(): void;
}

const SKELETON_DELAY_MS = 180;
const SKELETON_MINIMUM_MS = 160;

/** A quick load shows no skeleton, and a skeleton that has appeared stays long enough not to flash. */
export function createLoadingIndicator(app: AppRuntime): LoadingIndicator {
  const open = app.slice(openConversation);
  const timer = createAccountTimer(app);
  let shownAt = -Infinity;

  function clearHistoryLoadingTimers() {
    timer.cancel();
    shownAt = -Infinity;
  }

  function present() {
    clearHistoryLoadingTimers();
    open.set({ presentationReady: true, showLoadingSkeleton: false });
  }

  return {
    beginHistoryLoadingIndicator() {
      clearHistoryLoadingTimers();
      open.set({ presentationReady: false, showLoadingSkeleton: false });
      timer.start(SKELETON_DELAY_MS, () => {
        shownAt = performance.now();
        open.set({ showLoadingSkeleton: true });
      });
    },
    finishHistoryLoadingIndicator() {
      const restMs = shownAt + SKELETON_MINIMUM_MS - performance.now();
      if (restMs > 0) timer.start(restMs, present);
      else present();
    },
    clearHistoryLoadingTimers,
  };
}
