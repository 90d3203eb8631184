import { MissingCodeError } from "../../runtime/later.ts";
import type { Effect } from "../../runtime/runtime.ts";

/** Handlers report their own failures, so nobody waits for one that never began. */
export const missingCodeEffect: Effect = {
  id: "status.missingCode",
  inputs: () => [],
  run(app) {
    function tell(event: PromiseRejectionEvent) {
      if (!(event.reason instanceof MissingCodeError)) return;
      event.preventDefault();
      console.warn("[handlers] code was not loaded", event.reason.cause);
      app.do.status.setErrorText(event.reason.message);
    }
    window.addEventListener("unhandledrejection", tell);
    return () => window.removeEventListener("unhandledrejection", tell);
  },
};
