import { defineResource, type AppRuntime } from "../runtime/runtime.ts";
import { currentSession } from "../session/sessionState.ts";
import { createAccountTimer } from "../runtime/accountTimer.ts";

const WRITE_DELAY_MS = 5000;

/** Cache writes that wait for a quiet moment, or for the page to be left. */
export const deferredWrites = defineResource("deferredWrites", "account", (app: AppRuntime) => {
  const due = new Map<unknown, () => void>();
  const timer = createAccountTimer(app);
  const { account } = app;

  function run(keys: readonly unknown[]) {
    for (const key of keys) {
      const write = due.get(key);
      due.delete(key);
      // Without a session the stored copies have been deleted, and must stay so.
      if (app.account === account && currentSession(app)) write?.();
    }
  }

  /** Each in a task of its own: many chats may have changed, and together they would hold up a keystroke. */
  function runWhenIdle([key, ...rest]: readonly unknown[]) {
    whenIdle(() => {
      run([key]);
      if (rest.length > 0) runWhenIdle(rest);
    });
  }

  return {
    flush() {
      timer.cancel();
      run([...due.keys()]);
    },
    /** Takes the place of a waiting write with the same key. */
    request(write: () => void, key: unknown = write) {
      due.set(key, write);
      if (!timer.pending) timer.start(WRITE_DELAY_MS, () => runWhenIdle([...due.keys()]));
    },
  };
});

export function whenIdle(run: () => void) {
  if (typeof requestIdleCallback === "function") requestIdleCallback(run, { timeout: WRITE_DELAY_MS });
  else setTimeout(run);
}

/** Also when the page is only hidden, as a phone may end it without another word. Gives the way to stop. */
export function whenLeaving(save: () => void): () => void {
  const listening = new AbortController();
  globalThis.window?.addEventListener("pagehide", save, listening);
  globalThis.document?.addEventListener("visibilitychange", () => document.hidden && save(), listening);
  return () => listening.abort();
}
