import { apiListConferences } from "../../../core/endpoints/startReads.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { currentLogin } from "../../../session/login.ts";
import { conferences } from "./conferenceState.ts";

/** Most people have no conference, so what keeps their list loads only with a first one. Never fails. */
export async function findConferences(app: AppRuntime): Promise<void> {
  const { list } = app.slice(conferences).get();
  if (list.length > 0) return (await import("./refreshConferences.ts")).refreshConferences(app);
  const login = currentLogin(app);
  const reply = login && (await apiListConferences(login.accessToken).catch(() => null));
  if (!reply || !Object.values(reply).some((records) => records?.length)) return;
  const { takeConferenceList } = await import("./conferenceList.ts");
  // A first one may have come as an event meanwhile.
  if (login.isCurrent() && app.slice(conferences).get().list === list) takeConferenceList(app, reply);
}
