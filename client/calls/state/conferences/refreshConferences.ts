import { apiListConferences } from "../../../core/endpoints/startReads.ts";
import { isWithinRetryAfter, toFailureRecord } from "../../../conversations/loadFailure.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { currentLogin } from "../../../session/login.ts";
import { takeConferenceList } from "./conferenceList.ts";
import { conferenceLoads } from "./conferenceLoads.ts";

/** Joins a reading that is under way, and holds back for a while after a failure. Never fails. */
export async function refreshConferences(app: AppRuntime): Promise<void> {
  const loads = app.resource(conferenceLoads);
  if (!loads.flight && isWithinRetryAfter(loads.failure, Date.now())) return;
  await (loads.flight ??= load(app).finally(() => (loads.flight = null)));
}

async function load(app: AppRuntime): Promise<void> {
  const login = currentLogin(app);
  if (!login) return;
  const loads = app.resource(conferenceLoads);
  const { epoch } = loads;
  const reply = await apiListConferences(login.accessToken).catch((error: unknown) => {
    loads.failure = toFailureRecord(error, Date.now());
  });
  if (!login.isCurrent()) return;
  if (reply) loads.failure = null;
  if (reply && loads.epoch !== epoch) return load(app);
  takeConferenceList(app, reply);
}
