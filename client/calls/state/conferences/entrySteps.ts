import { apiJoinConference } from "../../../core/endpoints/conferences.ts";
import type { Conference } from "../../../records/conference.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import type { Login } from "../../../session/login.ts";
import { closeCallPanel, setActiveSession } from "../callView.ts";
import { leaveInterruptedSession } from "../interruption.ts";
import { returnToCall } from "../minimizing.ts";
import { forgetLeave } from "../unheardLeaves.ts";
import {
  invalidateConferencesRefresh,
  isInRoom,
  refreshConferenceSnapshot,
  resolveConferenceInvitation,
  storeConference,
} from "./conferenceIntake.ts";
import { conferenceJoins } from "./conferenceJoins.ts";
import { conferenceView, selectedConference } from "../conferenceView.ts";

/** The login, current only until the next action on any conference. */
export function beginConferenceAction(app: AppRuntime, login: Login): Login {
  const joins = app.resource(conferenceJoins);
  const epoch = ++joins.epoch;
  invalidateConferencesRefresh(app);
  return { ...login, isCurrent: () => login.isCurrent() && joins.epoch === epoch };
}

/** Muted and without camera, as everybody enters. */
export function requestJoin(
  app: AppRuntime,
  { accessToken }: Login,
  conference: Conference,
  { join_link_token: linkToken }: Pick<Conference, "join_link_token"> = conference,
) {
  forgetLeave(app, conference.id);
  return apiJoinConference(accessToken, conference.id, {
    password: app.resource(conferenceJoins).passwords.get(conference.id),
    joinLinkToken: conference.join_link_token || linkToken,
    sessionId: conference.active_session_id,
    invitationGeneration: conference.current_user_invitation_generation,
    invitationAnswer: conference.current_user_invitation_state === "ringing",
    videoEnabled: false,
    microphoneMuted: true,
  });
}

/** Takes the answer to a join. Without a key to the room yet, the conference's page goes on waiting for it. */
export function enterConference(app: AppRuntime, conference: Conference, login: Login): void {
  invalidateConferencesRefresh(app);
  resolveConferenceInvitation(app, conference);
  app.resource(conferenceJoins).intents.begin(conference);
  storeConference(app, conference);
  if (!isInRoom(conference)) return;
  showConferenceRoom(app, conference, login);
  // Many come in the same moment, and the answer knows nothing of those whose news it has crossed.
  void refreshConferenceSnapshot(app, conference.id);
}

export function showConferenceRoom(app: AppRuntime, { id }: Conference, login: Login): void {
  // What was on before a reload is for the room that the reload has interrupted, and for no other.
  app.slice(conferenceView).set({ resumeMedia: null });
  setActiveSession(app, { sessionType: "conference", sessionId: id });
  returnToCall(app);
  if (selectedConference(app)?.id === id) app.do.navigation.closeDetailsPanel();
  leaveInterruptedSession(app, login);
}

/** Another tab has the room now. The conference's page would otherwise take it back as soon as it is opened. */
export function hideConferenceRoom(app: AppRuntime, id: string): void {
  app.resource(conferenceJoins).intents.cancel({ id });
  closeCallPanel(app, id);
}
