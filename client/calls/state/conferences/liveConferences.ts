import { apiGetConferenceAttendance } from "../../../core/endpoints/conferenceSessions.ts";
import { ThrottledRefresher } from "../../../core/scheduling/ThrottledRefresher.ts";
import type { RealtimeEventHandler } from "../../../frame/contributions.ts";
import { payloadOf } from "../../../frame/realtime/payloads.ts";
import { isRecord } from "../../../../shared/untrusted.ts";
import type { InvitationResolution } from "../../../records/call.ts";
import type { Conference } from "../../../records/conference.ts";
import { defineResource, type AppRuntime, type Effect, type Feature } from "../../../runtime/runtime.ts";
import { currentLogin, currentUserId } from "../../../session/login.ts";
import { currentSessionKey } from "../../../session/sessionState.ts";
import { callInvitations } from "../CallInvitationTracker.ts";
import { precedesEntry } from "../lateNews.ts";
import { forgetLeave } from "../unheardLeaves.ts";
import { attendanceStore } from "./attendance.ts";
import { applyConferenceSnapshot, invalidateConferencesRefresh, invitationOutcome } from "./conferenceIntake.ts";
import { conferences, findConference } from "../conferenceState.ts";
import { selectedConference } from "../conferenceView.ts";
import { refreshConferencesThrottled } from "./refreshConferencesThrottled.ts";
import { conferenceRejoining } from "./rejoining.ts";
import { ringingConferenceEffect } from "./ringingConference.ts";
import { conferenceWaits } from "./waiting.ts";

interface InvitationNews {
  conference: Conference;
  session: Pick<Conference, "current_user_invitation_state" | "current_user_invitation_generation"> & {
    id: string;
    started_by?: string;
  };
  resolution?: InvitationResolution;
}

/** Several people are invited at once, and one reading tells of them all. */
const invitationRefresher = defineResource("conferenceInvitations", "account", (app) => {
  const refresher = new ThrottledRefresher(() => refreshConferencesThrottled(app));
  app.account?.signal.addEventListener("abort", () => refresher.dispose());
  return refresher;
});

const takeSnapshot: RealtimeEventHandler = (app, event) => {
  const conference = payloadOf<Conference>(event, "id");
  if (conference.active_session_id) app.resource(attendanceStore).invalidate(conference.active_session_id);
  if (precedesEntry(event, findConference(app, conference.id)?.endpoints)) return;
  applyConferenceSnapshot(app, conference);
  if (event.type === "conference.ended") void refreshConferencesThrottled(app);
};

const takeInvitation: RealtimeEventHandler = (app, event) => {
  const { conference, session, resolution } = payloadOf<InvitationNews>(event);
  if (!isRecord(conference) || !isRecord(session)) throw new Error(`The payload of ${event.type} names no session`);
  const snapshot: Conference = {
    ...conference,
    active_session_id: session.id,
    active_session_started_by: session.started_by,
    current_user_invitation_state: session.current_user_invitation_state,
    current_user_invitation_generation: session.current_user_invitation_generation,
  };
  const invitations = app.resource(callInvitations);
  const { current_user_invitation_generation: generation } = session;
  if (event.type === "conference.invite") {
    if (invitations.isResolved(currentUserId(app), session.id, generation, true)) return;
    forgetLeave(app, conference.id);
  } else if (!invitations.resolve(resolution ?? invitationOutcome(app, snapshot, "answered"))) return;
  applyConferenceSnapshot(app, snapshot);
  invalidateConferencesRefresh(app);
  app.resource(invitationRefresher).request();
};

const takePlan: RealtimeEventHandler = (app) => {
  // A reading that is under way may have missed the change.
  invalidateConferencesRefresh(app);
  void refreshConferencesThrottled(app);
};

/** Only the conference before the user is asked about all the time. */
const watchAttendance: Effect = {
  id: "conferences.attendance",
  inputs: (app) => [openSessions(app).key, ...conferencesInFront(app), currentSessionKey(app)],
  run(app) {
    const login = currentLogin(app);
    if (!login) return;
    const inFront = conferencesInFront(app);
    const ends = openSessions(app).sessions.map(([conferenceId, sessionId]) =>
      app
        .resource(attendanceStore)
        .watch(
          sessionId,
          async (signal) =>
            (await apiGetConferenceAttendance(login.accessToken, conferenceId, sessionId, signal)).attendance,
          inFront.includes(conferenceId),
        ),
    );
    return () => ends.forEach((end) => end());
  },
};

export const liveConferences = {
  events: {
    "conference.created": takeSnapshot,
    "conference.updated": takeSnapshot,
    "conference.ended": takeSnapshot,
    conference_recording_started: takeSnapshot,
    conference_recording_stopped: takeSnapshot,
    conference_recording_processing: takeSnapshot,
    conference_recording_failed: takeSnapshot,
    conference_recording_posted: takeSnapshot,
    "conference.attendance_changed": (app, event) =>
      app.resource(attendanceStore).invalidate(payloadOf<{ session_id: string }>(event, "session_id").session_id),
    "conference.planned.invited": takePlan,
    "conference.planned.updated": takePlan,
    "conference.planned.cancelled": takePlan,
    "conference.invite": takeInvitation,
    "conference.invite.resolved": takeInvitation,
  },
  effects: [ringingConferenceEffect, watchAttendance, ...conferenceWaits, ...conferenceRejoining],
} satisfies Feature;

type OpenSession = readonly [conferenceId: string, sessionId: string];

const sessionsOfLists = new WeakMap<readonly Conference[], { sessions: readonly OpenSession[]; key: string }>();

/** Those whose attendance this user may know. Found once for each list, since the key is asked for all the time. */
function openSessions(app: AppRuntime) {
  const { list } = app.slice(conferences).get();
  const held = sessionsOfLists.get(list);
  if (held) return held;
  const sessions = list.flatMap((conference): OpenSession[] => {
    const { id, status, active_session_id: sessionId, management_only, current_user_join_state: state } = conference;
    const isOpen = status === "ongoing" && !management_only && (state === undefined || state === "approved");
    return isOpen && sessionId ? [[id, sessionId]] : [];
  });
  const found = { sessions, key: sessions.join() };
  sessionsOfLists.set(list, found);
  return found;
}

function conferencesInFront(app: AppRuntime) {
  return [app.slice(conferences).get().activeConferenceId, selectedConference(app)?.id];
}
