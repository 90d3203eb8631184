import { serverNow } from "../../../../shared/serverClock.ts";
import { MAX_TIMER_DELAY_MS } from "../../../core/scheduling/abortableDelay.ts";
import type { Call } from "../../../records/call.ts";
import type { Conference } from "../../../records/conference.ts";
import type { AppRuntime, Effect } from "../../../runtime/runtime.ts";
import { currentUserId } from "../../../session/login.ts";
import { callInvitations } from "../CallInvitationTracker.ts";
import { calls, callSigns } from "../callState.ts";
import { conferences } from "../conferenceState.ts";
import { conferenceView, invitationKey } from "../conferenceView.ts";

/** Holds who rings until the invitation's own deadline. */
export const ringingConferenceEffect: Effect = {
  id: "conferences.ringing",
  inputs: (app) => [
    app.slice(conferences).get().list,
    app.slice(conferenceView).get().suppressedConferenceRing,
    app.account,
  ],
  run(app) {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const update = () => {
      const ringingConference = findRingingConference(app) ?? null;
      app.slice(callSigns).set({ ringingConference });
      const deadline = Date.parse(ringingConference?.current_user_invitation_deadline ?? "");
      const leftMs = Math.min(Math.max(deadline - serverNow() + 1, 0), MAX_TIMER_DELAY_MS);
      if (!Number.isNaN(deadline)) timer = setTimeout(update, leftMs);
    };
    update();
    return () => clearTimeout(timer);
  },
};

/** Somebody in a conversation sees the invitation and hears nothing. */
export function isBusyTalking(app: AppRuntime): boolean {
  const { ringingConference } = app.slice(callSigns).get();
  const isTaken = ({ status, current_device_state: state }: Call) =>
    status === "active" && (state === "joined" || state === "ringing");
  const isThere = (conference: Conference) => conference.id !== ringingConference?.id && isMeetingHere(conference);
  return (
    Object.values(app.slice(calls).get().callsById).some(isTaken) || app.slice(conferences).get().list.some(isThere)
  );
}

function isMeetingHere({ status, endpoints = [] }: Conference): boolean {
  return status === "ongoing" && endpoints.some((one) => one.is_current_device && one.state === "joined");
}

function findRingingConference(app: AppRuntime): Conference | undefined {
  const invitations = app.resource(callInvitations);
  const { suppressedConferenceRing } = app.slice(conferenceView).get();
  const startOf = ({ started_at, planned_start_at }: Conference) => started_at || planned_start_at || "";
  return app
    .slice(conferences)
    .get()
    .list.filter((conference) => {
      const { active_session_id: sessionId = "", current_user_invitation_generation: generation } = conference;
      const isPast = Date.parse(conference.current_user_invitation_deadline ?? "") <= serverNow();
      const rings =
        conference.status === "ongoing" && conference.current_user_invitation_state === "ringing" && !isPast;
      const isSettled = invitations.isResolved(currentUserId(app), sessionId, generation, true);
      return rings && !isSettled && invitationKey(conference) !== suppressedConferenceRing;
    })
    .sort((a, b) => startOf(b).localeCompare(startOf(a)))[0];
}
