import { KeyedDebounce } from "../../core/scheduling/KeyedDebounce.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";

const lanes = defineResource("sessionLanes", "account", (app) => {
  const debounce = new KeyedDebounce();
  app.account?.signal.addEventListener("abort", () => debounce.clear());
  return debounce;
});

/** For a reload that events ask for: a burst causes one run a second for each key, and none under another login. */
export function runCoalesced(app: AppRuntime, key: string, operation: () => unknown): void {
  const login = currentLogin(app);
  if (login) app.resource(lanes).request(key, () => login.isCurrent() && operation());
}
