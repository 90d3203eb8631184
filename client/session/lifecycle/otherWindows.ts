import { readStored } from "../../core/storage/webStorage.ts";
import { isProfileComplete } from "../../records/user.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { RETURNING_USER_KEY } from "../corporate/recoveryCredentials.ts";
import { isSameUserSession, mergeSessionRecord } from "../record/sessionRecordRules.ts";
import { isSigningOut, readStoredSession } from "../record/sessionStore.ts";
import { sessionState } from "../sessionState.ts";
import { holdSession } from "./heldSession.ts";
import { restoreSavedSession } from "./sessionStart.ts";
import { leaveAccount, SESSION_EXPIRED, showSignIn, SIGNED_OUT, suspendSession } from "./signOut.ts";

/** All windows of a browser share one stored session: this one follows what another has done to it, and writes nothing. */
export function followStoredSession(app: AppRuntime): void {
  const { session, authStep, sessionCheckState } = app.slice(sessionState).get();
  if (isSigningOut(session)) return;
  const stored = readStoredSession();

  if (stored && isSameUserSession(session, stored)) {
    const { accessToken, refreshToken } = stored;
    const named = authStep === "profile" && isProfileComplete(stored.user);
    const followed = { ...mergeSessionRecord(session, stored), accessToken, refreshToken };
    holdSession(app, followed, { authStep: named ? "signed-in" : authStep });
  } else if (stored) {
    // A restore that is still renewing its tokens looks at the store again by itself.
    if (!session && sessionCheckState === "checking") return;
    suspendSession(app);
    void restoreSavedSession(app);
  } else if (session) {
    const { id } = session.user;
    // Ended by the server: the same person may be back.
    const mayReturn = readStored(RETURNING_USER_KEY) === id;
    showSignIn(app, mayReturn ? SESSION_EXPIRED : SIGNED_OUT);
    if (!mayReturn) void leaveAccount(app, id);
  }
}
