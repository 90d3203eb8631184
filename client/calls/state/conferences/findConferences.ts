import { apiListConferences } from "../../../core/endpoints/startReads.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { currentLogin } from "../../../session/login.ts";
import { conferences } from "./conferenceState.ts";

/**
 * What keeps the list loads only with a meeting that is on, which most starts don't have. Those to come and those that
 * were concern nobody but the section for calls, which reads for itself. Never fails.
 */
export async function findConferences(app: AppRuntime): Promise<void> {
  const { list } = app.slice(conferences).get();
  if (list.length > 0) return (await import("./refreshConferences.ts")).refreshConferences(app);
  const login = currentLogin(app);
  if (!login) return;
  const reply = await apiListConferences(login.accessToken).catch(() => null);
  if (!reply?.conferences?.some(({ status }) => status === "ongoing" || status === "ending")) return;
  const { takeConferenceList } = await import("./conferenceList.ts");
  // A first one may have come as an event meanwhile.
  if (login.isCurrent() && app.slice(conferences).get().list === list) takeConferenceList(app, reply);
}
