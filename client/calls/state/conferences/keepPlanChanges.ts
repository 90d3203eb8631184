import { keptForms } from "../../../frame/forms/oldTyped.ts";
import type { Conference } from "../../../records/conference.ts";
import type { FoundUser } from "../../../records/search.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { localTimeZone } from "./meetingTimeRules.ts";

/** The form of a meeting's plan, or of a new one. */
export const planFormName = (id = "") => `plan:${id}`;

interface Written {
  readonly title?: string;
  readonly description?: string;
  readonly users?: readonly FoundUser[];
  readonly emails?: readonly string[];
}

const WRITTEN = ["title", "description", "users", "emails"];
const NOTHING = { typed: {}, base: {}, aside: {} };

/** Of the meetings whose plans are being changed here, perhaps since before a restart. */
export function changedPlanIds(app: AppRuntime): string[] {
  return Object.entries(app.resource(keptForms).forms.getState()).flatMap(([form, { typed }]) => {
    const id = form.startsWith(planFormName()) ? form.slice(planFormName().length) : "";
    return id && "revision" in typed && WRITTEN.some((field) => field in typed) ? [id] : [];
  });
}

/**
 * A meeting whose plan was being changed here is over, cancelled by somebody else or no longer this user's. Its form has
 * gone with it, so the form of a new meeting takes over what was written: as its own, or below the description of one
 * that is being planned already. Gives the sentence that says so, if there was anything.
 */
export function keepPlanChanges(app: AppRuntime, conference: Conference): string {
  const { id, title = "", description = "", planning } = conference;
  const { forms, store } = app.resource(keptForms);
  const typedIn = (form: string): Written => forms.getState()[form]?.typed ?? {};
  const changes = typedIn(planFormName(id));
  if (!WRITTEN.some((field) => field in changes)) return "";
  const begun = typedIn(planFormName());
  const isBegun = Object.keys(begun).length > 0;
  const written = { title, description, ...changes };
  const typed = isBegun
    ? // With a key of its own: under a known one the server would drop the change.
      { ...begun, description: below(begun.description, written), idempotencyKey: "" }
    : // The time that was shown is one in the plan's own zone.
      { startsNow: false, timeZone: planning?.time_zone ?? localTimeZone(), ...written };
  forms.setState({ [planFormName()]: { ...NOTHING, typed }, [planFormName(id)]: NOTHING });
  // A password is never on the device.
  store(planFormName(), { ...NOTHING, typed: { ...typed, password: undefined } });
  store(planFormName(id), NOTHING);
  return isBegun
    ? "Ваши изменения дописаны в описание новой конференции, которую вы планируете."
    : "Ваши изменения ждут в форме новой конференции.";
}

function below(text: string | undefined, { title, description, users = [], emails = [] }: Written): string {
  const invitees = [...users.map(({ display_name }) => display_name), ...emails].join(", ");
  const lines = [title, description, invitees].filter(Boolean).join("\n");
  return [text, lines].filter(Boolean).join("\n\n");
}
