import { useEffect } from "react";
import { applyConferenceSnapshot } from "../../calls/state/conferences/conferenceIntake.ts";
import { apiGetConference } from "../../core/endpoints/conferences.ts";
import { startPeriodicTask } from "../../core/scheduling/periodicTask.ts";
import type { Conference } from "../../records/conference.ts";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import type { Entry } from "./entryRules.ts";

const READ_EVERY_MS = 10_000;

/** Nobody rings for a guest who has only followed the link, so their page has to ask whether the meeting has begun. */
export function useStartNews({ id, join_link_token, planning }: Conference, { stage, manages }: Entry): void {
  const app = useApp();
  const asks = stage === "scheduled" && !planning?.invited && !manages;
  useEffect(() => {
    if (!asks) return;
    const task = startPeriodicTask(async (signal) => {
      const login = currentLogin(app);
      if (!login) return;
      // A read that fails is left to the next one.
      const reply = await apiGetConference(login.accessToken, id, join_link_token).catch(() => null);
      if (reply && login.isCurrent() && !signal.aborted) {
        applyConferenceSnapshot(app, { ...reply.conference, join_link_token });
      }
    }, READ_EVERY_MS);
    return () => task.stop();
  }, [app, id, join_link_token, asks]);
}
