import { isTransientRequestError } from "../../../conversations/loadFailure.ts";
import { apiCancelConference } from "../../../core/endpoints/conferencePlanning.ts";
import { apiEndConference, apiLeaveConference } from "../../../core/endpoints/conferences.ts";
import { apiDismissConferenceInvitation } from "../../../core/endpoints/conferenceSessions.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { currentLogin, currentUserId, type Login } from "../../../session/login.ts";
import { getDeviceId } from "../../../session/record/deviceId.ts";
import { releaseParkedCallRoom } from "../../engine/room/callRoomRegistry.ts";
import { callInvitations } from "../CallInvitationTracker.ts";
import { callView, closeCallPanel } from "../callView.ts";
import { callAudioPlayer } from "../ringing.ts";
import { conferenceSession, leaveByPress, leaveQuietly, leaveUntilHeard } from "../unheardLeaves.ts";
import { attempt, attemptBehind } from "./attempt.ts";
import type { ConferenceHandlers } from "./conferenceHandlers.ts";
import { invalidateConferencesRefresh, invitationOutcome, storeConference } from "./conferenceIntake.ts";
import { conferenceJoins } from "./conferenceJoins.ts";
import { findConference } from "../conferenceState.ts";
import { invitationKey, selectedConference } from "../conferenceView.ts";
import { beginConferenceAction } from "./entrySteps.ts";
import { refreshConferencesThrottled } from "./refreshConferencesThrottled.ts";

type ExitHandlers = Pick<
  ConferenceHandlers,
  "leaveConference" | "endConference" | "declineConference" | "dismissConferenceInvite"
>;

export function createExitHandlers(app: AppRuntime): ExitHandlers {
  const ending = new Set<string>();

  /** Off the air at once, whatever the server answers. */
  function giveUpRoom(conferenceId: string) {
    const conference = findConference(app, conferenceId);
    if (conference) app.resource(conferenceJoins).intents.cancel(conference);
    releaseParkedCallRoom(conferenceId, currentUserId(app), getDeviceId());
  }

  function closeViews(conferenceId: string) {
    closeCallPanel(app, conferenceId);
    if (selectedConference(app)?.id === conferenceId) app.do.navigation.closeDetailsPanel();
  }

  async function endForAll(login: Login, conferenceId: string, sessionId = "") {
    const session = conferenceSession(conferenceId);
    try {
      return await leaveUntilHeard(app, session, apiEndConference(login.accessToken, conferenceId, sessionId));
    } catch (error) {
      // Refused: the meeting goes on, but this device has left it.
      if (!isTransientRequestError(error)) leaveQuietly(app, login, session);
      throw error;
    }
  }

  const handlers: ExitHandlers = {
    async leaveConference(conferenceId) {
      const login = currentLogin(app);
      if (!login) return;
      const action = beginConferenceAction(app, login);
      giveUpRoom(conferenceId);
      closeViews(conferenceId);
      await attemptBehind(app, action, "Не удалось выйти из конференции", async () => {
        const leaving = apiLeaveConference(login.accessToken, conferenceId);
        const reply = await leaveByPress(app, action, conferenceSession(conferenceId), leaving);
        if (!reply || !action.isCurrent()) return;
        invalidateConferencesRefresh(app);
        storeConference(app, reply.conference);
      });
    },

    async endConference(conferenceId) {
      const login = currentLogin(app);
      if (!login || ending.has(conferenceId)) return;
      ending.add(conferenceId);
      const held = findConference(app, conferenceId);
      const action = beginConferenceAction(app, login);
      giveUpRoom(conferenceId);
      const isPlanned = held?.status === "planned";
      if (!isPlanned) closeViews(conferenceId);
      await (isPlanned ? attempt : attemptBehind)(app, login, "Не удалось завершить конференцию", async () => {
        const { conference } = await (isPlanned
          ? apiCancelConference(login.accessToken, conferenceId)
          : endForAll(login, conferenceId, held?.active_session_id));
        if (isPlanned && conference.status !== "cancelled") {
          throw new Error("Сервер не подтвердил отмену конференции. Обновите данные и повторите попытку.");
        }
        if (!action.isCurrent()) return;
        invalidateConferencesRefresh(app);
        storeConference(app, conference);
        await refreshConferencesThrottled(app);
      });
      ending.delete(conferenceId);
    },

    async declineConference(conferenceId) {
      const conference = findConference(app, conferenceId);
      if (conference?.can_end_call !== true || conference.status !== "ongoing") {
        return handlers.leaveConference(conferenceId);
      }
      app.slice(callView).set({ conferenceEndChoice: conferenceId });
    },

    async dismissConferenceInvite(conference) {
      const login = currentLogin(app);
      const { active_session_id: sessionId, current_user_invitation_generation: generation = 1 } = conference;
      if (!login || !sessionId) return;
      app.resource(callAudioPlayer).silenceCall(invitationKey(conference));
      // It rings no more, whatever the server answers.
      app.resource(callInvitations).resolve(invitationOutcome(app, conference, "dismissed"));
      const held = findConference(app, conference.id);
      if (held && invitationKey(held) === invitationKey(conference)) {
        storeConference(app, { ...held, current_user_invitation_state: "dismissed" });
      }
      await attemptBehind(app, login, "Не удалось отклонить приглашение", async () => {
        await apiDismissConferenceInvitation(login.accessToken, sessionId, generation);
        if (login.isCurrent()) await refreshConferencesThrottled(app);
      });
    },
  };
  return handlers;
}
