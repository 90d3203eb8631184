import { readStored } from "../../core/storage/webStorage.ts";
import { isProfileComplete } from "../../records/user.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { isSameUserSession, mergeSessionRecord } from "../record/sessionRecordRules.ts";
import { isSigningOut, readStoredSession } from "../record/sessionStore.ts";
import { sessionState } from "../sessionState.ts";
import { holdSession } from "./heldSession.ts";
import { restoreSavedSession } from "./sessionStart.ts";
import { leaveAccount, OWNER_KEY, SESSION_EXPIRED, showSignIn, SIGNED_OUT, suspendSession } from "./signOut.ts";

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
    // Somebody else's words end here at once: the other window is deleting them.
    app.beginAccount(stored.user.id);
    void restoreSavedSession(app);
  } else if (session) {
    const { id } = session.user;
    showSignIn(app, readStored(OWNER_KEY) === id ? SESSION_EXPIRED : SIGNED_OUT);
    void leaveAccount(app, id);
  }
}
