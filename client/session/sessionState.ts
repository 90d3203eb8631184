import type { AuthSession } from "../records/session.ts";
import type { AppRuntime } from "../runtime/runtime.ts";
import { defineSlice } from "../runtime/slice.ts";

export type SignInStep = "phone" | "verify" | "authenticator" | "profile" | "signed-in";

/** A new session that is being connected: its device registered, its profile loaded. */
export interface SignInCompletion {
  session: AuthSession;
  pending: boolean;
  error: string;
  /** The server wants the terms accepted first; their gate then comes before this one. */
  awaitsTerms?: boolean;
}

export interface SessionState {
  session: AuthSession | null;
  /** The fingerprint of `session`: changes with everything in it but the availability status. Empty without one. */
  sessionKey: string;
  authStep: SignInStep;
  sessionCheckState: "checking" | "ready";
  signInCompletion: SignInCompletion | null;
}

/** Anyone reads it; `session` and `sessionKey` change only through `app.do.session`. */
export const sessionState = defineSlice<SessionState>("session", "device", () => ({
  session: null,
  sessionKey: "",
  authStep: "phone",
  sessionCheckState: "checking",
  signInCompletion: null,
}));

export function currentSession(app: AppRuntime): AuthSession | null {
  return app.slice(sessionState).get().session;
}

export function currentSessionKey(app: AppRuntime): string {
  return app.slice(sessionState).get().sessionKey;
}

export function isSignedIn(app: AppRuntime): boolean {
  const { session, authStep } = app.slice(sessionState).get();
  return session !== null && authStep === "signed-in";
}
