import { defineResource, type AppRuntime } from "../runtime/runtime.ts";
import { currentSession } from "../session/sessionState.ts";
import { createAccountTimer } from "../runtime/accountTimer.ts";

const WRITE_DELAY_MS = 5000;

/** Cache writes that wait for a quiet moment, or for the page to be left. */
export const deferredWrites = defineResource("deferredWrites", "account", (app: AppRuntime) => {
  const due = new Set<() => void>();
  const timer = createAccountTimer(app);
  const { account } = app;

  function flush() {
    timer.cancel();
    // Without a session the stored copies have been deleted, and must stay so.
    if (app.account === account && currentSession(app)) for (const write of due) write();
    due.clear();
  }

  return {
    flush,
    request(write: () => void) {
      due.add(write);
      if (!timer.pending) timer.start(WRITE_DELAY_MS, () => whenIdle(flush));
    },
  };
});

export function whenIdle(run: () => void) {
  if (typeof requestIdleCallback === "function") requestIdleCallback(run, { timeout: WRITE_DELAY_MS });
  else setTimeout(run);
}
