import { conversationTitle } from "../../../conversations/display/conversationTexts.ts";
import { userFactsOf } from "../../../conversations/display/userFacts.ts";
import { openConversation } from "../../../conversations/history/openConversation.ts";
import { findConversation, spaceList } from "../../../conversations/list/conversationList.ts";
import { apiGetChatConference, apiGetConference, apiStartChatConference } from "../../../core/endpoints/conferences.ts";
import { hasErrorCode, hasErrorStatus } from "../../../core/requests/ApiRequestError.ts";
import type { Conference } from "../../../records/conference.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { currentLogin, currentUserId, type Login } from "../../../session/login.ts";
import { monotonicNowMs } from "../../engine/diagnostics/monotonicNowMs.ts";
import { beginStartupTrace } from "../../engine/diagnostics/startupTraces.ts";
import { refreshCallConfig } from "../callConfiguration.ts";
import { beginEntry, type Entry, mayInterrupt } from "../interruption.ts";
import { returnToCall } from "../minimizing.ts";
import { callAudioPlayer } from "../ringing.ts";
import { conferenceSession, forgetLeave, leaveQuietly } from "../unheardLeaves.ts";
import { attempt } from "./attempt.ts";
import { conferenceOfChat, mayStartInChannel } from "./chatConferenceRules.ts";
import type { ConferenceHandlers } from "./conferenceHandlers.ts";
import { applyConferenceSnapshot, isInRoom, storeConference } from "./conferenceIntake.ts";
import { conferenceJoins } from "./conferenceJoins.ts";
import { isManagementOnlyConference } from "./conferenceRules.ts";
import { conferences, findConference } from "../conferenceState.ts";
import { conferenceView, invitationKey } from "../conferenceView.ts";
import { beginConferenceAction, enterConference, requestJoin } from "./entrySteps.ts";

type EntryHandlers = Pick<ConferenceHandlers, "joinConference" | "startGroupConferenceCall">;

/** Current for as long as the user wants in. */
interface Join extends Login {
  readonly entry: Entry;
}

export function createEntryHandlers(app: AppRuntime): EntryHandlers {
  const state = app.slice(conferences);
  const view = app.slice(conferenceView);

  /** What the user turns away from meanwhile comes to nothing. */
  function beginJoin(conference: Conference, login: Login, entry: Entry): Join {
    const action = beginConferenceAction(app, login);
    const isWanted = app.resource(conferenceJoins).intents.begin(conference);
    return { ...login, entry, isCurrent: () => action.isCurrent() && isWanted() && !entry.isOvertaken() };
  }

  /** Gives nothing when the user has turned away, or has to wait for the start. */
  async function tryToJoin(target: Conference, join: Login): Promise<Conference | undefined> {
    const { conference: read } = await apiGetConference(join.accessToken, target.id, target.join_link_token);
    if (!join.isCurrent()) return undefined;
    applyConferenceSnapshot(app, read);
    const conference = findConference(app, target.id) ?? read;
    if (rings(target) && !(rings(conference) && invitationKey(conference) === invitationKey(target))) {
      throw new Error("Это приглашение уже завершилось. Откройте актуальный звонок.");
    }
    if (isManagementOnlyConference(conference)) {
      view.set({ conferenceWait: { conferenceId: conference.id, phase: "waiting", error: "" } });
      return undefined;
    }
    const startsAnew = conference.reusable && (conference.status === "planned" || conference.status === "finished");
    const reply = await (startsAnew ? startAgain(conference, join) : requestJoin(app, join, conference, target));
    return reply.conference;
  }

  function startAgain({ id, chat_conversation_id: chatId = "" }: Conference, { accessToken }: Login) {
    forgetLeave(app, id);
    const password = app.resource(conferenceJoins).passwords.get(id);
    return apiStartChatConference(accessToken, chatId, { password });
  }

  /** The server has let in somebody who has turned away meanwhile, and would show them as present. */
  function takeAnswer(conference: Conference, join: Join, login: Login, presentationOnly = false) {
    if (join.isCurrent()) {
      if (isInRoom(conference)) join.entry.complete();
      view.set({ presentationOnlySessionId: presentationOnly ? (conference.active_session_id ?? "") : "" });
      return enterConference(app, conference, login);
    }
    if (login.isCurrent()) leaveQuietly(app, login, conferenceSession(conference.id));
  }

  /** Tells what it could not do. */
  function failToJoin(target: Conference, error: unknown) {
    const held = findConference(app, target.id) ?? target;
    if (hasErrorCode(error, "conference_join_pending")) {
      return storeConference(app, { ...held, current_user_join_state: "pending_approval" });
    }
    app.resource(conferenceJoins).intents.cancel(held);
    // Whoever has to type the password first has answered all the same.
    const isAnswered = hasErrorCode(error, "conference_password_invalid");
    if (!isAnswered && view.get().suppressedConferenceRing === invitationKey(target))
      view.set({ suppressedConferenceRing: "" });
    throw error;
  }

  /** Also for a login that has ended meanwhile: the same person would never get in anywhere again. */
  function endJoining(conferenceId: string, entry: Entry) {
    // Its page would let them in by itself once the other conversation is over.
    if (entry.isOvertaken()) app.resource(conferenceJoins).intents.cancel({ id: conferenceId });
    if (state.get().joiningConferenceId === conferenceId) state.set({ joiningConferenceId: "" });
  }

  /** The conference of the chat as the server knows it now. One that is only planned there does not begin with a call. */
  async function readChatConference(chatId: string, held: Conference | undefined, { accessToken, isCurrent }: Login) {
    const reply = await apiGetChatConference(accessToken, chatId).catch((error: unknown) => {
      if (!hasErrorStatus(error, 404)) throw error;
    });
    if (!reply || !isCurrent()) return held?.status === "ongoing" ? held : undefined;
    applyConferenceSnapshot(app, reply.conference);
    return findConference(app, reply.conference.id);
  }

  return {
    async joinConference(conferenceId, { password = "", presentationOnly = false, invited } = {}) {
      if (!(await mayInterrupt(app, conferenceId))) return;
      const login = currentLogin(app);
      const target = invited ?? findConference(app, conferenceId);
      if (!login || !target || state.get().joiningConferenceId) return;
      state.set({ joiningConferenceId: conferenceId });
      app.resource(callAudioPlayer).silenceCall(invitationKey(target));
      app.resource(conferenceJoins).passwords.set(conferenceId, password);
      beginStartupTrace(conferenceId, "conference");
      if (invited) {
        view.set({ suppressedConferenceRing: invitationKey(invited) });
        app.do.navigation.openDetailsPanel({ type: "conference", conferenceId });
      }
      const join = beginJoin(target, login, beginEntry(app));
      await attempt(app, login, "Не удалось присоединиться к конференции", async () => {
        try {
          const joining = tryToJoin(target, join).catch((error: unknown) => {
            // Between the reading and the request a meeting may have begun or ended.
            if (!hasErrorCode(error, "conference_session_mismatch", "conference_not_started")) throw error;
            return tryToJoin(target, join);
          });
          const [conference] = await Promise.all([joining, refreshCallConfig(app)]);
          if (conference) takeAnswer(conference, join, login, presentationOnly);
        } catch (error) {
          if (join.isCurrent()) failToJoin(target, error);
        }
      });
      endJoining(conferenceId, join.entry);
    },

    async startGroupConferenceCall(conversationId = app.slice(openConversation).get().activeConversationId) {
      const clickedAt = monotonicNowMs();
      const login = currentLogin(app);
      const chat = findConversation(app, conversationId);
      if (!login || !chat?.space_id || (chat.type !== "group" && chat.type !== "channel")) return;
      if (chat.calls_enabled === false) return app.do.status.setErrorText("Звонки в этом чате выключены.");
      const known = conferenceOfChat(chat, state.get().list, userFactsOf(app));
      if (known && known.id === state.get().activeConferenceId) return returnToCall(app);
      if (state.get().joiningConferenceId) return;
      const entry = beginEntry(app);
      let action = beginConferenceAction(app, login);
      // Holds back a second press until there is a conference to name.
      let joiningId = known?.id ?? chat.id;
      state.set({ joiningConferenceId: joiningId });
      const asked: Login = { ...login, isCurrent: () => action.isCurrent() };
      await attempt(app, asked, "Не удалось начать конференцию", async () => {
        const conference = await readChatConference(chat.id, known, action);
        if (!action.isCurrent() || entry.isOvertaken()) return;
        const mayStart =
          chat.type === "group" || mayStartInChannel(chat, app.slice(spaceList).get(), currentUserId(app));
        const isRunning = conference?.status === "ongoing";
        if (!isRunning && !mayStart) {
          throw new Error("Только администратор канала или пространства может начать звонок.");
        }
        if (!conference) {
          const title = conversationTitle(chat, userFactsOf(app));
          return app.do.conferences.openConferenceCreatePage({ chatId: chat.id, spaceId: chat.space_id, title });
        }
        if (!(await mayInterrupt(app, conference.id))) return;
        joiningId = conference.id;
        state.set({ joiningConferenceId: joiningId });
        const openPage = () => app.do.navigation.openDetailsPanel({ type: "conference", conferenceId: conference.id });
        beginStartupTrace(conference.id, "conference", clickedAt);
        const join = beginJoin(conference, login, entry);
        action = join;
        const entering = isRunning
          ? requestJoin(app, join, conference)
          : startAgain({ ...conference, chat_conversation_id: chat.id }, join);
        const [reply] = await Promise.all([entering, refreshCallConfig(app)]).catch((error: unknown) => {
          // There is no field for a password in the chat.
          if (join.isCurrent() && hasErrorCode(error, "conference_password_invalid")) openPage();
          throw error;
        });
        // Whoever has to be let in first waits there.
        if (join.isCurrent() && !isInRoom(reply.conference)) openPage();
        takeAnswer(reply.conference, join, login);
      });
      endJoining(joiningId, entry);
    },
  };
}

function rings({ current_user_invitation_state: state }: Conference): boolean {
  return state === "ringing";
}
