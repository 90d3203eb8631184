import { apiRegisterDevice } from "../../core/endpoints/signIn.ts";
import { readInviteCodeFromUrl } from "../../core/links/linkReaders.ts";
import { assertNoSessionRecovery, getSessionRecoverySnapshot } from "../../core/recovery/sessionRecovery.ts";
import { hasErrorCode, isAuthError, isRetryableError } from "../../core/requests/ApiRequestError.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import type { AuthReply, AuthSession } from "../../records/session.ts";
import { isProfileComplete } from "../../records/user.ts";
import { announce } from "../../runtime/announce.ts";
import type { AppRuntime, Effect } from "../../runtime/runtime.ts";
import { publishRealtimeState } from "../../frame/realtime/realtimeLink.ts";
import { contactBook, expectContacts } from "../contacts/contactBook.ts";
import { describeDevice } from "../record/deviceId.ts";
import { isSameUserSession, mergeVideoEffect, sessionFromAuthReply } from "../record/sessionRecordRules.ts";
import { readStoredSession, saveSession, storedSessionOr } from "../record/sessionStore.ts";
import { currentLogin, isConnected } from "../login.ts";
import { currentSession, sessionState } from "../sessionState.ts";
import { signInStepHint } from "../signIn/stepTexts.ts";
import { isAdmitted, passTermsOffline } from "../terms/termsState.ts";
import { beginSessionEpoch, holdSession } from "./heldSession.ts";
import { loadOwnProfile } from "./sessionSettings.ts";
import {
  abandonSessionOnAuthError,
  dropSession,
  forceSignOut,
  forgetAccount,
  SESSION_EXPIRED,
  showSignIn,
} from "./signOut.ts";
import { renewStoredTokens, TERMS_REQUIRED } from "./tokenRefresh.ts";

declare module "../../runtime/runtime.ts" {
  interface Announcements {
    /** The saved session has fresh tokens. Its profile and its terms are still to come. */
    sessionRestored: object;
  }
}

const INVITE_KEPT = `Приглашение сохранено. ${signInStepHint("phone")}`;
const COMPLETION_FAILED = "Не удалось завершить вход. Проверьте подключение и попробуйте ещё раз.";
const WORKING_OFFLINE = "Не удалось подключиться к серверу. Сессия сохранена, попробуем восстановить подключение.";

export async function restoreSavedSession(app: AppRuntime): Promise<void> {
  let saved: AuthSession | null;
  try {
    saved = readStoredSession();
  } catch (error) {
    return showSignIn(app, "", describeFailure(error, "Не удалось открыть сохранённый вход."));
  }
  if (!saved) {
    showSignIn(app, readInviteCodeFromUrl() ? INVITE_KEPT : signInStepHint("phone"));
    // Its session went in another window during the restore, or its recovery has been given up.
    return app.account ? forgetAccount(app, app.account.userId) : undefined;
  }

  const isCurrent = beginSessionEpoch(app);
  let renewed: AuthSession | undefined;
  try {
    renewed = await renewStoredTokens(saved, { withDevice: true });
    if (!isCurrent()) return;
    holdSession(app, renewed);
    announce(app, "sessionRestored", {});
    const complete = await connectSession(app, renewed, isCurrent);
    if (!isCurrent()) return;
    leaveGates(app, complete, complete ? "Сессия восстановлена." : "Нужно завершить профиль, чтобы продолжить работу.");
  } catch (error) {
    if (!isCurrent() || getSessionRecoverySnapshot()) return;
    if (!renewed && isAuthError(error) && abandonSessionOnAuthError(app, saved)) return;
    const stored = storedSessionOr(renewed ?? saved);
    if (!isSameUserSession(stored, saved)) return restoreSavedSession(app);
    if (hasErrorCode(error, TERMS_REQUIRED)) {
      // The gate that shows the terms asks for them in this session's name.
      holdSession(app, stored);
      haltCompletion(app, stored, error);
    } else if (isRetryableError(error)) enterOfflineSession(app, stored, WORKING_OFFLINE);
    else dropSession(app, stored, SESSION_EXPIRED);
  }
}

export async function storeNewSession(app: AppRuntime, reply: AuthReply, corporate = false): Promise<void> {
  if (!app.running) throw new Error("Session changed");
  assertNoSessionRecovery();
  app.do.status.setErrorText("");
  const session = { ...sessionFromAuthReply(reply, corporate), videoEffect: mergeVideoEffect(), videoBackgrounds: [] };
  saveSession(session);
  holdSession(app, session);
  await completeSignIn(app, session);
}

export async function completeSignIn(app: AppRuntime, session: AuthSession): Promise<void> {
  const isCurrent = beginSessionEpoch(app);
  app.slice(sessionState).set({ signInCompletion: { session, pending: true, error: "" } });
  app.do.status.setErrorText("");
  try {
    const complete = await connectSession(app, session, isCurrent);
    if (!isCurrent()) return;
    const text = complete
      ? "Вход выполнен. Добро пожаловать в Велмо."
      : "Остался последний шаг: заполните имя и фамилию.";
    leaveGates(app, complete, text);
  } catch (error) {
    if (isCurrent() && isAuthError(error)) forceSignOut(app, "Сессия истекла. Войдите снова.");
    if (isCurrent()) haltCompletion(app, session, error);
  }
}

/** Registers the device and loads the profile and the contacts. Tells whether the profile is complete. */
async function connectSession(app: AppRuntime, session: AuthSession, isCurrent: () => boolean): Promise<boolean> {
  // Someone who had a name last time needs the contacts for sure: they travel beside the profile instead of after it.
  const earlyContacts = isProfileComplete(session.user) ? app.do.contacts.loadContacts(session.accessToken) : null;
  await apiRegisterDevice(session.accessToken, await describeDevice());
  if (!isCurrent()) return false;
  const { user } = await loadOwnProfile(app, session);
  if (!isCurrent() || !isProfileComplete(user)) return false;
  await (earlyContacts ?? app.do.contacts.loadContacts(session.accessToken));
  return true;
}

/** A start without network, or before the terms were accepted, has left undone what the first connection does. */
export const missedStartEffect: Effect = {
  id: "session.missedStart",
  inputs: (app) => [isAdmitted(app) && isConnected(app)],
  run(app) {
    const [session, login] = [currentSession(app), currentLogin(app)];
    if (!session || !login || !isAdmitted(app) || !isConnected(app) || app.slice(contactBook).get().loaded) return;
    connectSession(app, session, login.isCurrent).catch((error: unknown) =>
      console.warn("[session] the profile waits for the next start", error),
    );
  },
};

function enterOfflineSession(app: AppRuntime, session: AuthSession, statusText: string): void {
  holdSession(app, session);
  // The contacts may have come before the network went.
  expectContacts(app);
  passTermsOffline(app, session.user.id);
  publishRealtimeState(app, "fallback");
  leaveGates(app, isProfileComplete(session.user), statusText);
}

function leaveGates(app: AppRuntime, profileComplete: boolean, statusText: string): void {
  app.do.status.setStatusText(statusText);
  app.do.status.setErrorText("");
  app.slice(sessionState).set({
    authStep: profileComplete ? "signed-in" : "profile",
    sessionCheckState: "ready",
    signInCompletion: null,
  });
}

/** The session stays saved; the completion goes on with a retry, or once the terms are accepted. */
function haltCompletion(app: AppRuntime, session: AuthSession, error: unknown): void {
  const awaitsTerms = hasErrorCode(error, TERMS_REQUIRED);
  app.slice(sessionState).set({
    sessionCheckState: "ready",
    signInCompletion: { session, pending: false, error: COMPLETION_FAILED, awaitsTerms },
  });
}
