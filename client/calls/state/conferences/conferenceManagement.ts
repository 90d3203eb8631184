import { isTransientRequestError } from "../../../conversations/loadFailure.ts";
import {
  apiAnswerJoinRequest,
  apiCreateChatConference,
  apiGetChatConference,
  apiGetConference,
  apiRetryRecordingTranscription,
  apiSetConferenceJoinPolicy,
  apiSetConferenceParticipantMedia,
  apiSetConferencePassword,
  apiStartConferenceRecording,
  apiStopConferenceRecording,
  apiUpdateConferenceSettings,
  type ConferenceReply,
} from "../../../core/endpoints/conferences.ts";
import { copyTextToClipboard } from "../../../core/desktop/clipboard.ts";
import { conferenceJoinUrl } from "../../../core/links/appLinks.ts";
import { hasErrorCode, hasErrorStatus } from "../../../core/requests/ApiRequestError.ts";
import { serializeByKey } from "../../../core/scheduling/serialQueue.ts";
import type { ConferenceRecording } from "../../../records/conference.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { currentLogin, type Login } from "../../../session/login.ts";
import { recordingStatus } from "../callTexts.ts";
import { attempt } from "./attempt.ts";
import type { ConferenceManagementHandlers } from "./conferenceHandlers.ts";
import { applyConferenceSnapshot, refreshConferenceSnapshot, storeConference } from "./conferenceIntake.ts";
import { conferenceJoins } from "./conferenceJoins.ts";
import { conferences, findConference } from "../conferenceState.ts";
import { loadPlanningCapabilities } from "./planningCapabilities.ts";

const SECOND_READ_MS = 3000;

export function createConferenceManagementHandlers(app: AppRuntime): ConferenceManagementHandlers {
  const { status, navigation } = app.do;
  const togglingRecording = new Set<string>();

  /** Tells whether the server has agreed. */
  async function change(
    whatFailed: string,
    request: (accessToken: string) => Promise<ConferenceReply>,
    isNews: (error: unknown) => boolean = () => true,
  ) {
    const login = currentLogin(app);
    if (!login) return false;
    // An answer that the leaving has overtaken would say that this device is still there.
    const joins = app.resource(conferenceJoins);
    const { epoch } = joins;
    try {
      const { conference } = await request(login.accessToken);
      if (login.isCurrent() && joins.epoch === epoch) storeConference(app, conference);
      return login.isCurrent();
    } catch (error) {
      if (login.isCurrent() && isNews(error)) status.showFailedAction(error, whatFailed);
      return false;
    }
  }

  function patchRecording(conferenceId: string, fields: Partial<ConferenceRecording>) {
    const held = findConference(app, conferenceId);
    if (held?.recording) storeConference(app, { ...held, recording: { ...held.recording, ...fields } });
  }

  async function openSettings(conferenceId: string, login: Login, intent: number) {
    // They may offer to plan.
    void loadPlanningCapabilities(app);
    const { conference } = await apiGetConference(login.accessToken, conferenceId);
    if (!login.isCurrent()) return;
    applyConferenceSnapshot(app, conference);
    if (!navigation.isNavigationIntentCurrent(intent)) return;
    navigation.openDetailsPanel({ type: "conference", conferenceId, settingsOpen: true });
  }

  return {
    async openChatConferenceSettings(conversationId) {
      const login = currentLogin(app);
      if (!login) return;
      const intent = navigation.beginNavigationIntent();
      await attempt(app, login, "Не удалось открыть настройки конференции", async () => {
        const { conference } = await apiGetChatConference(login.accessToken, conversationId).catch((error: unknown) => {
          if (!hasErrorStatus(error, 404)) throw error;
          return apiCreateChatConference(login.accessToken, conversationId);
        });
        if (login.isCurrent()) await openSettings(conference.id, login, intent);
      });
    },

    async openConferenceSettings(conferenceId) {
      const login = currentLogin(app);
      if (!login) return;
      const intent = navigation.beginNavigationIntent();
      await attempt(app, login, "Не удалось открыть настройки конференции", () =>
        openSettings(conferenceId, login, intent),
      );
    },

    async toggleConferenceRecording(conferenceId) {
      // The button is busy only once the first press has loaded these handlers.
      if (togglingRecording.has(conferenceId)) return;
      status.setErrorText("");
      togglingRecording.add(conferenceId);
      const held = findConference(app, conferenceId);
      const state = held && recordingStatus(held);
      const isOn = state === "recording" || state === "stopping";
      const request = isOn ? apiStopConferenceRecording : apiStartConferenceRecording;
      await status.whileBusy(() =>
        change("Не удалось изменить запись конференции", (token) => request(token, conferenceId)),
      );
      togglingRecording.delete(conferenceId);
    },

    async retryConferenceTranscription(conferenceId) {
      const login = currentLogin(app);
      const recordingId = findConference(app, conferenceId)?.recording?.id;
      if (!login || !recordingId) return;
      status.setErrorText("");
      patchRecording(conferenceId, { transcript_status: "queued", transcript_error_message: "" });
      try {
        await apiRetryRecordingTranscription(login.accessToken, conferenceId, recordingId);
        if (!login.isCurrent()) return;
        await refreshConferenceSnapshot(app, conferenceId);
        setTimeout(() => void (login.isCurrent() && refreshConferenceSnapshot(app, conferenceId)), SECOND_READ_MS);
      } catch (error) {
        if (!login.isCurrent()) return;
        patchRecording(conferenceId, { transcript_status: "failed" });
        if (hasErrorCode(error, "transcription_retry_unavailable")) {
          status.setErrorText(
            "Повторить пока нельзя. Последняя попытка уже изменила статус или для этого сообщения нет доступного задания.",
          );
        } else status.showFailedAction(error, "Не удалось повторить транскрипцию записи конференции");
      }
    },

    async toggleConferenceJoinPolicy(conferenceId) {
      const isGuarded = findConference(app, conferenceId)?.join_policy === "approval_required";
      await change("Не удалось изменить доступ к конференции", (token) =>
        apiSetConferenceJoinPolicy(token, conferenceId, isGuarded ? "open_to_everyone" : "approval_required"),
      );
    },

    async saveConferencePassword(conferenceId, { enabled, password }) {
      const hasOne = findConference(app, conferenceId)?.password_required;
      if (enabled && !hasOne && !password.trim()) {
        status.setErrorText("Введите пароль для конференции");
        return false;
      }
      const isSaved = await change("Не удалось изменить пароль конференции", (token) =>
        apiSetConferencePassword(token, conferenceId, { passwordRequired: enabled, password }),
      );
      if (isSaved) status.setNotice(enabled ? "Пароль конференции обновлён." : "Пароль конференции отключён.");
      return isSaved;
    },

    async setConferenceAutoRecording(conferenceId, on) {
      const isSaved = await change("Не удалось изменить автозапись", (token) =>
        apiUpdateConferenceSettings(token, conferenceId, { autoStartRecording: on }),
      );
      if (isSaved) status.setNotice(on ? "Автозапись включена." : "Автозапись выключена.");
    },

    async copyConferenceLink(linkToken = "") {
      const link = conferenceJoinUrl(linkToken);
      if (!link) return status.setErrorText("Ссылка конференции недоступна");
      if ((await copyTextToClipboard(link)).ok) status.setNotice("Ссылка на конференцию скопирована.");
      else status.setErrorText("Не удалось скопировать ссылку");
    },

    async answerConferenceJoinRequest(conferenceId, userId, approve) {
      await change("Не удалось обработать запрос на вход", (token) =>
        apiAnswerJoinRequest(token, conferenceId, userId, approve).catch(async (error: unknown) => {
          // The reply may be lost, or a colleague was quicker: nobody at the door means that it is done.
          const reply = await apiGetConference(token, conferenceId);
          if (reply.conference.pending_join_requests?.some(({ user_id }) => user_id === userId)) throw error;
          const person = reply.conference.participants?.find(({ user_id }) => user_id === userId);
          if (person?.approval_status === (approve ? "rejected" : "approved")) {
            const answer = approve ? "отклонён" : "подтверждён";
            status.setNotice(`Вход уже ${answer} другим участником: ${person.display_name || "гость"}`);
          }
          return reply;
        }),
      );
      // Whoever is let in comes at once, and the answer may know nothing of it.
      void refreshConferenceSnapshot(app, conferenceId);
    },

    async updateConferenceParticipant(conferenceId, update) {
      await change(
        "Не удалось обновить состояние конференции",
        (token) =>
          serializeByKey(`conference:${conferenceId}`, () =>
            apiSetConferenceParticipantMedia(token, conferenceId, update),
          ),
        // Whoever is out has been told why, and has no microphone there to speak of. Whoever is in is heard or silent by
        // the media room, also when this server is out of reach.
        (error) => !isTransientRequestError(error) && app.slice(conferences).get().activeConferenceId === conferenceId,
      );
    },
  };
}
