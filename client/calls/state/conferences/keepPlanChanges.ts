import { keptForms } from "../../../frame/forms/useTyped.ts";
import type { Conference } from "../../../records/conference.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { localTimeZone } from "./meetingTimeRules.ts";

/** The form of a meeting's plan, or of a new one. */
export const planFormName = (id = "") => `plan:${id}`;

const WRITTEN = ["title", "description", "users", "emails"];
const NOTHING = { typed: {}, base: {}, aside: {} };

/**
 * Somebody else has cancelled a meeting whose plan was being changed here. Its form has gone with it, so the form of a
 * new meeting takes over what was written, unless one is being planned already. Tells whether it has.
 */
export function keepPlanChanges(app: AppRuntime, conference: Conference): boolean {
  const { id, title = "", description = "", planning } = conference;
  const { forms, store } = app.resource(keptForms);
  const typedIn = (form: string) => forms.getState()[form]?.typed ?? {};
  const changes = typedIn(planFormName(id));
  const isWritten = WRITTEN.some((field) => field in changes);
  if (!isWritten || Object.keys(typedIn(planFormName())).length > 0) return false;
  // The time that was shown is one in the plan's own zone.
  const timeZone = planning?.time_zone ?? localTimeZone();
  const moved = {
    [planFormName()]: { ...NOTHING, typed: { title, description, startsNow: false, timeZone, ...changes } },
    [planFormName(id)]: NOTHING,
  };
  forms.setState(moved);
  for (const [form, kept] of Object.entries(moved)) store(form, kept);
  return true;
}
