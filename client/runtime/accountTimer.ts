import type { AppRuntime } from "./runtime.ts";

export interface AccountTimer {
  readonly pending: boolean;
  /** Replaces what was waiting. */
  start(delayMs: number, run: () => void): void;
  cancel(): void;
}

/** A timer that ends with the account, so that it never writes into the next person's state. */
export function createAccountTimer(app: AppRuntime): AccountTimer {
  let timer: ReturnType<typeof setTimeout> | undefined;
  function cancel() {
    clearTimeout(timer);
    timer = undefined;
  }
  app.account?.signal.addEventListener("abort", cancel);
  return {
    get pending() {
      return timer !== undefined;
    },
    start(delayMs, run) {
      cancel();
      timer = setTimeout(() => {
        timer = undefined;
        run();
      }, delayMs);
    },
    cancel,
  };
}
