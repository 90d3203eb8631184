import { isProfileComplete } from "../../records/user.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { isSameUserSession, mergeSessionRecord } from "../record/sessionRecordRules.ts";
import { isSigningOut, readStoredSession } from "../record/sessionStore.ts";
import { sessionState } from "../sessionState.ts";
import { holdSession } from "./heldSession.ts";
import { restoreSavedSession } from "./sessionStart.ts";
import { forgetUser, showSignIn, SIGNED_OUT, suspendSession } from "./signOut.ts";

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
    showSignIn(app, SIGNED_OUT);
    app.endAccount();
    // A corporate session is also wiped for its recovery, and that keeps the local data.
    if (!session.corporateLogin) void forgetUser(app, session.user.id);
  }
}
