import { apiListConferences } from "../../../core/endpoints/conferences.ts";
import { isUnanswered, isWithinRetryAfter, toFailureRecord } from "../../../conversations/loadFailure.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { currentLogin, isConnected } from "../../../session/login.ts";
import { takeConferenceList } from "./conferenceList.ts";
import { conferenceLoads } from "./conferenceLoads.ts";

/** Joins a reading that is under way, and holds back for a while after a failure. Never fails. */
export async function refreshConferencesThrottled(app: AppRuntime): Promise<void> {
  const loads = app.resource(conferenceLoads);
  // An open socket shows that the network is back: no need to sit out the pause that its loss began.
  if (isConnected(app) && isUnanswered(loads.failure)) loads.failure = null;
  if (!loads.flight && isWithinRetryAfter(loads.failure, Date.now())) return;
  await (loads.flight ??= load(app).finally(() => (loads.flight = null)));
}

async function load(app: AppRuntime, isRepeat = false): Promise<void> {
  const login = currentLogin(app);
  if (!login) return;
  const loads = app.resource(conferenceLoads);
  const { epoch } = loads;
  const reply = await apiListConferences(login.accessToken).catch((error: unknown) => {
    loads.failure = toFailureRecord(error, Date.now());
  });
  if (!login.isCurrent()) return;
  if (reply) loads.failure = null;
  // The connection that this reading was lost with is back.
  const isBack = !isRepeat && isConnected(app) && isUnanswered(loads.failure);
  if (reply ? loads.epoch !== epoch : isBack) return load(app, isBack);
  takeConferenceList(app, reply);
}
