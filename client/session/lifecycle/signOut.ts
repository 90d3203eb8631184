import { apiLogout } from "../../core/endpoints/signIn.ts";
import { getSessionRecoverySnapshot } from "../../core/recovery/sessionRecovery.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import type { AuthSession } from "../../records/session.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { beginSessionRecovery } from "../corporate/recoveryCredentials.ts";
import { isSameSessionRecord, isSameUserSession } from "../record/sessionRecordRules.ts";
import { clearStoredSession, isSigningOut, markSessionSigningOut, storedSessionOr } from "../record/sessionStore.ts";
import { endLogin } from "../login.ts";
import { currentSession } from "../sessionState.ts";
import { SIGN_IN_BY_PHONE } from "../signIn/stepTexts.ts";
import { beginSessionEpoch, holdSession } from "./heldSession.ts";

declare module "../../runtime/runtime.ts" {
  interface Feature {
    /** Deletes what this device keeps of a user whose session has ended: drafts, cached messages. */
    forgetUser?(app: AppRuntime, userId: string): unknown;
  }
}

export const SESSION_EXPIRED = `Сессия истекла. ${SIGN_IN_BY_PHONE}`;
export const SIGNED_OUT = "Вы вышли из аккаунта.";

export async function signOut(app: AppRuntime): Promise<void> {
  const session = currentSession(app);
  if (!session || isSigningOut(session)) return;
  markSessionSigningOut(session);
  endLogin(app);
  beginSessionEpoch(app);
  app.do.status.setErrorText("");
  await app.do.status.whileBusy(() => leaveSession(app, session));
}

async function leaveSession(app: AppRuntime, session: AuthSession): Promise<void> {
  try {
    await apiLogout(session.refreshToken);
  } catch (error) {
    console.warn("[session] the server was not told of the sign-out", error);
  }
  if (isSameUserSession(currentSession(app), session)) {
    const stored = storedSessionOr(session);
    // Another window may have signed someone else in meanwhile.
    const errorText = !stored || isSameUserSession(stored, session) ? deleteStoredSession() : "";
    showSignIn(app, errorText ? "" : SIGNED_OUT, errorText);
    await forgetAccount(app, session.user.id);
  }
}

/** Nothing of the person stays, neither in memory nor on the device. */
export function forgetAccount(app: AppRuntime, userId: string): Promise<void> {
  app.endAccount();
  return forgetUser(app, userId);
}

/** Ends a session that the server no longer accepts. */
export function forceSignOut(app: AppRuntime, message: string): void {
  if (!app.running || getSessionRecoverySnapshot()) return;
  const session = currentSession(app);
  // A sign-out revokes its own session, and the refusals that follow are no news.
  if (!session || isSigningOut(session)) return;
  if (isSameSessionRecord(storedSessionOr(session), session)) dropSession(app, session, message);
}

/** Hands a refused corporate session over to its recovery. False when the caller has to end the session itself. */
export function abandonSessionOnAuthError(app: AppRuntime, session: AuthSession | null): boolean {
  if (!app.running || !session || isSigningOut(session) || !beginSessionRecovery(session)) return false;
  // One that is refused at the start has no scope yet, and whoever gives up the recovery is known by it.
  app.beginAccount(session.user.id);
  suspendSession(app);
  return true;
}

/** Forgets the session in memory only; the stored one is looked at again, as at the start. */
export function suspendSession(app: AppRuntime): void {
  beginSessionEpoch(app);
  holdSession(app, null, { authStep: "phone", sessionCheckState: "checking", signInCompletion: null });
}

export function dropSession(app: AppRuntime, session: AuthSession, message: string): void {
  showSignIn(app, message, deleteStoredSession());
  void forgetAccount(app, session.user.id);
}

export function showSignIn(app: AppRuntime, statusText: string, errorText = ""): void {
  beginSessionEpoch(app);
  app.do.status.setStatusText(statusText);
  app.do.status.setErrorText(errorText);
  app.do.status.setNotice("");
  holdSession(app, null, { authStep: "phone", sessionCheckState: "ready", signInCompletion: null });
}

export async function forgetUser(app: AppRuntime, userId: string): Promise<void> {
  const outcomes = await Promise.allSettled(app.features.map(async (feature) => feature.forgetUser?.(app, userId)));
  for (const outcome of outcomes) {
    if (outcome.status === "rejected") console.error("[session] local data was not deleted", outcome.reason);
  }
}

/** The host's refusal, or the empty text. It must not keep the session alive on screen. */
function deleteStoredSession(): string {
  try {
    clearStoredSession();
    return "";
  } catch (error) {
    return describeFailure(error, "Не удалось удалить сохранённый вход.");
  }
}
