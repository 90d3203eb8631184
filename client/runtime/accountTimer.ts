import { createPause, type Pause } from "./pause.ts";
import type { AppRuntime } from "./runtime.ts";

/** A timer that ends with the account, so that it never writes into the next person's state. */
export function createAccountTimer(app: AppRuntime): Pause {
  const pause = createPause();
  app.account?.signal.addEventListener("abort", pause.cancel);
  return pause;
}
