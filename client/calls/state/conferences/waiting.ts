import { apiGetConference } from "../../../core/endpoints/conferences.ts";
import { ApiRequestError, hasErrorCode, isRetryableError } from "../../../core/requests/ApiRequestError.ts";
import { startPeriodicTask } from "../../../core/scheduling/periodicTask.ts";
import { navigation } from "../../../frame/navigation/navigationState.ts";
import type { Conference } from "../../../records/conference.ts";
import type { AppRuntime, Effect } from "../../../runtime/runtime.ts";
import { currentLogin, type Login } from "../../../session/login.ts";
import { currentSessionKey } from "../../../session/sessionState.ts";
import { activeSessionId } from "../callView.ts";
import { conferenceSession, leaveQuietly } from "../unheardLeaves.ts";
import { applyConferenceSnapshot, isInRoom, storeConference } from "./conferenceIntake.ts";
import { conferenceJoins } from "./conferenceJoins.ts";
import { isManagementOnlyConference } from "./conferenceRules.ts";
import { conferences, findConference } from "../conferenceState.ts";
import { conferenceView, selectedConference, type ConferenceWaitPhase } from "../conferenceView.ts";
import { beginConferenceAction, enterConference, requestJoin } from "./entrySteps.ts";

const ASK_EVERY_MS = 2000;
const LOST_TEXT = "Связь прервалась. Пробуем подключиться снова…";

/** Somebody who opens a meeting that they cannot start begins to wait, and stops when they leave its page. */
const waitWithPage: Effect = {
  id: "conferences.waitWithPage",
  inputs: (app) => [pageInFront(app)?.id, isStartAwaited(app)],
  run(app) {
    const conferenceId = pageInFront(app)?.id;
    if (!conferenceId || !isStartAwaited(app)) return;
    const view = app.slice(conferenceView);
    const held = view.get().conferenceWait;
    if (held?.conferenceId !== conferenceId || held.phase === "complete") {
      view.set({ conferenceWait: { conferenceId, phase: "waiting", error: "" } });
    }
    return () => {
      // Whoever comes back waits on, unless they had given it up.
      const isPaused = view.get().conferenceWait?.phase === "paused";
      if (pageInFront(app)?.id !== conferenceId && !isPaused) view.set({ conferenceWait: null });
    };
  },
};

const waitForStart: Effect = {
  id: "conferences.waitForStart",
  inputs: (app) => [awaitedId(app), currentSessionKey(app)],
  run(app) {
    const conference = findConference(app, awaitedId(app));
    const login = currentLogin(app);
    if (conference && login) return conferenceStartWaitLoop(app, conference, login);
  },
};

/** Asked to be let in: the answer is read until somebody has given one, and followed once no other call is on. */
const waitForAdmission: Effect = {
  id: "conferences.waitForAdmission",
  inputs: (app) => {
    const conference = requestedConference(app);
    const { id, active_session_id, current_user_join_state } = conference ?? {};
    const pageId = pageInFront(app)?.id;
    return [id, active_session_id, current_user_join_state, pageId, activeSessionId(app), currentSessionKey(app)];
  },
  run(app) {
    const conference = requestedConference(app);
    const login = currentLogin(app);
    const state = conference?.current_user_join_state;
    if (!conference || !login) return;
    if (state === "pending_approval") return admissionPoll(app, conference, login);
    if (state === "approved" && !activeSessionId(app)) void approvedAutoJoin(app, conference, login);
  },
};

export const conferenceWaits: readonly Effect[] = [waitWithPage, waitForStart, waitForAdmission];

/** The conference whose page the user has before them, not its settings. */
export function pageInFront(app: AppRuntime): Conference | undefined {
  const { detailsPanel } = app.slice(navigation).get();
  const isSettings = detailsPanel?.type === "conference" && detailsPanel.settingsOpen;
  const conference = isSettings ? undefined : selectedConference(app);
  return conference?.id === app.slice(conferences).get().activeConferenceId ? undefined : conference;
}

function isStartAwaited(app: AppRuntime): boolean {
  const conference = pageInFront(app);
  return conference !== undefined && isManagementOnlyConference(conference);
}

function awaitedId(app: AppRuntime): string {
  const wait = app.slice(conferenceView).get().conferenceWait;
  const isOn = wait?.phase === "waiting" || wait?.phase === "connecting";
  return isOn && pageInFront(app)?.id === wait.conferenceId ? wait.conferenceId : "";
}

/** Whoever has gone elsewhere meanwhile still wants the answer. */
function requestedConference(app: AppRuntime): Conference | undefined {
  const { list } = app.slice(conferences).get();
  const asked = list.find(({ current_user_join_state: state }) => state === "pending_approval");
  const conference = awaitedId(app) ? undefined : (pageInFront(app) ?? asked);
  return conference?.id === app.slice(conferences).get().joiningConferenceId ? undefined : conference;
}

function setPhase(app: AppRuntime, conferenceId: string, phase: ConferenceWaitPhase, error = "") {
  const view = app.slice(conferenceView);
  if (view.get().conferenceWait?.conferenceId !== conferenceId) return;
  view.set({ conferenceWait: { conferenceId, phase, error } });
}

function conferenceStartWaitLoop(app: AppRuntime, conference: Conference, login: Login): () => void {
  const { id } = conference;
  const { intents } = app.resource(conferenceJoins);
  beginConferenceAction(app, login);
  const isWanted = intents.begin(conference);
  const life = new AbortController();
  const isCurrent = () => !life.signal.aborted && login.isCurrent() && isWanted();
  let isJoining = false;
  let pause = ASK_EVERY_MS;

  async function ask() {
    pause = ASK_EVERY_MS;
    const { conference: read } = await apiGetConference(login.accessToken, id, conference.join_link_token);
    if (!isCurrent()) return;
    if (isManagementOnlyConference(read)) return setPhase(app, id, "waiting");
    applyConferenceSnapshot(app, read);
    // What this user may start by now, they start themselves.
    if (read.status !== "ongoing") return setPhase(app, id, "complete");
    // Entering would hang up the call that they have taken meanwhile.
    if (activeSessionId(app)) return setPhase(app, id, "waiting");
    setPhase(app, id, "connecting");
    isJoining = true;
    const reply = await requestJoin(app, login, read, conference).catch((error: unknown) => {
      if (!hasErrorCode(error, "conference_join_pending")) throw error;
      return apiGetConference(login.accessToken, id, conference.join_link_token);
    });
    isJoining = false;
    if (!isCurrent()) return;
    if (giveWay(app, reply.conference, login)) return setPhase(app, id, "waiting");
    setPhase(app, id, "complete");
    enterConference(app, reply.conference, login);
  }

  function fail(error: unknown) {
    isJoining = false;
    if (!isCurrent()) return;
    if (hasErrorCode(error, "conference_not_started", "conference_session_mismatch"))
      return setPhase(app, id, "waiting");
    if (hasErrorCode(error, "conference_password_invalid")) {
      setPhase(app, id, "complete");
      return app.do.status.setErrorText("Введите пароль конференции, чтобы продолжить.");
    }
    if (!isRetryableError(error)) {
      const text = "Не удалось получить доступ к конференции. Проверьте приглашение и попробуйте снова.";
      return setPhase(app, id, "failed", text);
    }
    const askedMs = error instanceof ApiRequestError ? (error.retryAfterSeconds ?? 0) * 1000 : 0;
    pause = Math.max(ASK_EVERY_MS, askedMs);
    setPhase(app, id, "waiting", LOST_TEXT);
  }

  const asking = startPeriodicTask(
    () => ask().catch(fail),
    () => pause,
  );
  // A hidden tab asks once a minute.
  for (const name of ["focus", "visibilitychange"]) {
    window.addEventListener(name, () => asking.trigger(), { signal: life.signal });
  }
  return () => {
    asking.stop();
    if (isWanted()) intents.cancel(findConference(app, id) ?? conference);
    life.abort();
    // The server may let in somebody who has just given up.
    if (isJoining) leaveQuietly(app, login, conferenceSession(id));
  };
}

function admissionPoll(app: AppRuntime, conference: Conference, login: Login): (() => void) | undefined {
  const { intents } = app.resource(conferenceJoins);
  const isWanted = intents.capture(conference);
  // Its page shows the wait also to those who have asked on an earlier one, as when they follow the link again.
  const isAwaited = (read?: Conference) => isWanted(read) || pageInFront(app)?.id === conference.id;
  if (!isAwaited()) return;
  const view = app.slice(conferenceView);
  const tell = (error: string) => {
    const { conferenceId = conference.id, error: told = "" } = view.get().conferenceWait ?? {};
    // Another meeting may have been given up, and stays so.
    if (conferenceId !== conference.id || told === error) return;
    view.set({ conferenceWait: { conferenceId, phase: "complete", error } });
  };
  const asking = startPeriodicTask(async (signal) => {
    try {
      // After the end of the meeting, only the link still leads a guest to its record.
      const { conference: read } = await apiGetConference(login.accessToken, conference.id, conference.join_link_token);
      if (signal.aborted || !login.isCurrent()) return;
      tell("");
      if (!isAwaited(read)) asking.stop();
      applyConferenceSnapshot(app, read);
    } catch (error) {
      if (signal.aborted || !login.isCurrent()) return;
      if (isRetryableError(error)) tell(LOST_TEXT);
      if (!hasErrorCode(error, "conference_join_rejected")) return;
      const held = findConference(app, conference.id) ?? conference;
      storeConference(app, { ...held, current_user_join_state: "rejected", join_token: "" });
    }
  }, ASK_EVERY_MS);
  return () => asking.stop();
}

/** A failure leaves the page as it is, with its button. */
async function approvedAutoJoin(app: AppRuntime, conference: Conference, login: Login): Promise<void> {
  const isWanted = app.resource(conferenceJoins).intents.capture(conference);
  if (!isWanted() || conference.status !== "ongoing") return;
  const reply = isInRoom(conference)
    ? { conference }
    : await requestJoin(app, login, conference).catch((error: unknown) =>
        console.warn("[conferences] the approved join failed", error),
      );
  if (!reply || !login.isCurrent() || !isWanted(reply.conference) || giveWay(app, reply.conference, login)) return;
  // The page turns into the room without a press of theirs.
  app.do.status.setNotice("Вход подтверждён. Подключаем к конференции.");
  enterConference(app, reply.conference, login);
}

/** To a call that the user has taken while the server was letting them in. */
function giveWay(app: AppRuntime, conference: Conference, login: Login): boolean {
  if (!isInRoom(conference) || !activeSessionId(app)) return false;
  leaveQuietly(app, login, conferenceSession(conference.id));
  return true;
}
