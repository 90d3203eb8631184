import type { AuthSession } from "../../records/session.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";
import { endLogin } from "../login.ts";
import { sessionFingerprint } from "../record/sessionRecordRules.ts";
import { currentSession, type SessionState, sessionState } from "../sessionState.ts";

const epoch = defineResource("sessionEpoch", "device", () => ({ value: 0 }));

/** The one door through which the session in memory changes. Another person's account scope ends before it shows. */
export function holdSession(
  app: AppRuntime,
  session: AuthSession | null,
  withIt: Partial<Omit<SessionState, "session" | "sessionKey">> = {},
): void {
  const before = currentSession(app);
  if (session) app.beginAccount(session.user.id);
  app.slice(sessionState).set({ ...withIt, session, sessionKey: sessionFingerprint(session) });
  // A confirmed corporate sign-in goes on as another session of the server, but the person has not left.
  if (before && before.user.id !== session?.user.id) endLogin(app);
}

/** Voids every restore and sign-in completion under way. The returned test holds until the next call. */
export function beginSessionEpoch(app: AppRuntime): () => boolean {
  const counter = app.resource(epoch);
  const own = ++counter.value;
  return () => counter.value === own;
}
