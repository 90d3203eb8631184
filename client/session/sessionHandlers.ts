import type { AuthReply, AuthSession, SessionSettings } from "../records/session.ts";
import type { AppRuntime } from "../runtime/runtime.ts";
import { applySessionSettings, refreshOwnProfile, updateSession } from "./lifecycle/sessionSettings.ts";
import { completeSignIn, storeNewSession } from "./lifecycle/sessionStart.ts";
import { forceSignOut, signOut } from "./lifecycle/signOut.ts";
import { sessionState } from "./sessionState.ts";

export interface SessionHandlers {
  /** The common end of every way to sign in. `corporate` counts when the reply doesn't name its method. */
  storeNewSession(reply: AuthReply, corporate?: boolean): Promise<void>;
  /** Goes on with a sign-in whose completion has failed. */
  retrySignInCompletion(): Promise<void>;
  /** Ends a session that the server no longer accepts; the sign-in screen shows the message. */
  forceSignOut(message: string): void;
  signOut(): Promise<void>;
  /** Changes the current session, in memory and in its store. Tokens can't be changed this way. */
  updateSession(change: (session: AuthSession) => AuthSession): void;
  /** Merges `session` with the changes into the current one, unless the login has changed. */
  applySessionSettings(session: AuthSession, changes: Partial<SessionSettings>): AuthSession;
  /** Brings what was changed on other devices. */
  refreshOwnProfile(): Promise<void>;
}

declare module "../runtime/runtime.ts" {
  interface Handlers {
    session: SessionHandlers;
  }
}

export function createSessionHandlers(app: AppRuntime): SessionHandlers {
  return {
    storeNewSession: (reply, corporate) => storeNewSession(app, reply, corporate),
    async retrySignInCompletion() {
      const { session, signInCompletion } = app.slice(sessionState).get();
      if (signInCompletion && !signInCompletion.pending) await completeSignIn(app, session ?? signInCompletion.session);
    },
    forceSignOut: (message) => forceSignOut(app, message),
    signOut: () => signOut(app),
    updateSession: (change) => updateSession(app, change),
    applySessionSettings: (session, changes) => applySessionSettings(app, session, changes),
    refreshOwnProfile: () => refreshOwnProfile(app),
  };
}
