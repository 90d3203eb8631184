import { conversationTitle } from "../../../conversations/display/conversationTexts.ts";
import { userFactsOf } from "../../../conversations/display/userFacts.ts";
import { findConversation, spaceList } from "../../../conversations/list/conversationList.ts";
import { apiGetConference } from "../../../core/endpoints/conferences.ts";
import { navigation as navigationState } from "../../../frame/navigation/navigationState.ts";
import type { Conference } from "../../../records/conference.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { currentLogin, isConnected } from "../../../session/login.ts";
import { minimizeActiveSession, returnToCall } from "../minimizing.ts";
import { conferenceSession, leaveQuietly } from "../unheardLeaves.ts";
import { attempt } from "./attempt.ts";
import type { ConferenceHandlers } from "./conferenceHandlers.ts";
import {
  applyConferenceSnapshot,
  invalidateConferencesRefresh,
  isInRoom,
  storeConference,
} from "./conferenceIntake.ts";
import { hasConferenceChat } from "./conferenceRules.ts";
import { conferences, findConference } from "../conferenceState.ts";
import { conferenceView, type ConferenceWaitPhase } from "../conferenceView.ts";
import { enterConference } from "./entrySteps.ts";
import { loadPlanningCapabilities } from "./planningCapabilities.ts";
import { refreshConferencesThrottled } from "./refreshConferencesThrottled.ts";

type PageHandlers = Omit<
  ConferenceHandlers,
  | "joinConference"
  | "startGroupConferenceCall"
  | "leaveConference"
  | "endConference"
  | "declineConference"
  | "dismissConferenceInvite"
>;

export function createConferencePages(app: AppRuntime): PageHandlers {
  const { navigation, status } = app.do;

  function setWaitPhase(phase: ConferenceWaitPhase) {
    const { conferenceWait } = app.slice(conferenceView).get();
    if (conferenceWait) app.slice(conferenceView).set({ conferenceWait: { ...conferenceWait, phase, error: "" } });
  }

  return {
    async openConferenceById(conferenceId, linkToken = findConference(app, conferenceId)?.join_link_token) {
      const login = currentLogin(app);
      if (!login) return;
      if (app.slice(conferences).get().activeConferenceId === conferenceId) return returnToCall(app);
      const intent = navigation.beginNavigationIntent();
      // Its page may offer to plan.
      void loadPlanningCapabilities(app);
      await attempt(app, login, "Не удалось открыть конференцию", async () => {
        const { conference } = await apiGetConference(login.accessToken, conferenceId, linkToken);
        if (!login.isCurrent()) return;
        applyConferenceSnapshot(app, { ...conference, join_link_token: conference.join_link_token || linkToken });
        if (navigation.isNavigationIntentCurrent(intent)) {
          navigation.openDetailsPanel({ type: "conference", conferenceId: conference.id });
        }
      });
    },

    async openConferenceSession(sessionId) {
      navigation.openDetailsPanel({ type: "conference-session", sessionId });
    },

    async returnFromConference(conferenceId) {
      const conference = findConference(app, conferenceId);
      const chatId = conference && hasConferenceChat(conference) ? conference.chat_conversation_id : undefined;
      navigation.closeDetailsPanel();
      if (chatId) app.do.opening.selectConversation(chatId);
      else navigation.showPhonePane("list");
    },

    async openConferenceCreatePage(draft = {}) {
      const lacksSpace = () => !draft.chatId && app.slice(spaceList).get().spaces.length === 0;
      // A start may still be reading them, or have failed to.
      if (lacksSpace()) await app.do.listLoading.refreshSpaces();
      if (lacksSpace()) {
        return status.setErrorText(
          isConnected(app)
            ? "Данная функция доступна только корпоративным пользователям"
            : "Нет связи с сервером. Проверьте соединение и попробуйте снова.",
        );
      }
      navigation.openDetailsPanel({ type: "conference-planner", ...draft });
    },

    async scheduleConferenceInChat(conferenceId) {
      const conference = findConference(app, conferenceId);
      const chatId = conference?.chat_conversation_id ?? "";
      const chat = findConversation(app, chatId) ?? conference?.chat_conversation;
      if (!chat) return;
      const title = conversationTitle(chat, userFactsOf(app));
      navigation.openDetailsPanel({
        type: "conference-planner",
        chatId,
        scheduleInChat: true,
        spaceId: chat.space_id,
        title,
      });
    },

    async completeConferenceCreate(conference, planner, entry) {
      const login = currentLogin(app);
      if (!login) return;
      invalidateConferencesRefresh(app);
      const isShown = app.slice(navigationState).get().detailsPanel === planner;
      const isOvertaken = entry.isOvertaken();
      if (isShown && !isOvertaken) navigation.openDetailsPanel({ type: "conference", conferenceId: conference.id });
      // A page would put aside the call that the user has taken meanwhile.
      else if (isShown) navigation.closeDetailsPanel();
      // News of it may have been quicker, and led them in.
      if (app.slice(conferences).get().activeConferenceId === conference.id) return;
      if (!isInRoom(conference)) {
        status.setNotice(createdText(conference));
        storeConference(app, conference);
      } else if (isOvertaken) {
        leaveQuietly(app, login, conferenceSession(conference.id));
        status.setNotice(createdText(conference));
      } else {
        // Whoever starts it at once is in it already, and without them it would end.
        entry.complete();
        enterConference(app, conference, login);
        // What they have turned to meanwhile stays before them.
        if (!isShown) minimizeActiveSession(app);
        status.setNotice("Конференция началась.");
      }
      await refreshConferencesThrottled(app);
    },

    pauseConferenceWait: async () => setWaitPhase("paused"),
    resumeConferenceWait: async () => setWaitPhase("waiting"),
  };
}

function createdText({ planning }: Conference): string {
  return !planning || planning.start_immediately
    ? "Конференция создана. Можно присоединиться к встрече."
    : "Конференция запланирована.";
}
