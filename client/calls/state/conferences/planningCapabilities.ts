import { apiGetConferencePlanningCapabilities } from "../../../core/endpoints/conferencePlanning.ts";
import { defineResource, type AppRuntime } from "../../../runtime/runtime.ts";
import { currentLogin } from "../../../session/login.ts";
import { conferences } from "../conferenceState.ts";

const reading = defineResource("planningCapabilities", "account", () => ({ done: null as Promise<void> | null }));

/** Read once, before the first screen that offers to plan. Never fails: a next call then asks again. */
export function loadPlanningCapabilities(app: AppRuntime): Promise<void> {
  const held = app.resource(reading);
  return (held.done ??= read(app).catch((error: unknown) => {
    held.done = null;
    console.warn("[conferences] what can be planned is not known", error);
  }));
}

async function read(app: AppRuntime) {
  const login = currentLogin(app);
  if (!login) throw new Error("Signed out");
  const planningCapabilities = await apiGetConferencePlanningCapabilities(login.accessToken);
  if (login.isCurrent()) app.slice(conferences).set({ planningCapabilities });
}
