import { isTransientRequestError } from "../../conversations/loadFailure.ts";
import { apiLeaveCall } from "../../core/endpoints/calls.ts";
import { apiLeaveConference } from "../../core/endpoints/conferences.ts";
import { createAccountTimer } from "../../runtime/accountTimer.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";
import { currentLogin, isConnected, type Login } from "../../session/login.ts";
import type { SessionKey } from "./callView.ts";

const REPEAT_AFTER_MS = 2000;

/** Left here while the server was out of reach. To the others, this device is still there and silent. */
const unheardLeaves = defineResource("unheardLeaves", "account", (app) => ({
  /** How each session was last left. Holds none that the user has gone back to, even while the leaving is on its way. */
  latest: new Map<string, SessionKey>(),
  unheard: new Set<SessionKey>(),
  timer: createAccountTimer(app),
}));

/** Has the session left once more when the connection is back, if this request does not reach the server. */
export async function leaveUntilHeard<Reply>(app: AppRuntime, session: SessionKey, leaving: Promise<Reply>) {
  const { account } = app;
  const { latest, unheard } = app.resource(unheardLeaves);
  latest.set(session.sessionId, session);
  try {
    return await leaving;
  } catch (error) {
    if (app.account === account && isTransientRequestError(error)) {
      unheard.add(session);
      repeatSoon(app);
    }
    throw error;
  }
}

/** For what the user has not pressed a button for. A refusal is no news: the server may have seen to it already. */
export function leaveQuietly(app: AppRuntime, { accessToken }: Login, session: SessionKey): void {
  const { sessionType, sessionId } = session;
  const leaving: Promise<unknown> =
    sessionType === "call" ? apiLeaveCall(accessToken, sessionId) : apiLeaveConference(accessToken, sessionId);
  leaveUntilHeard(app, session, leaving).catch((error: unknown) => console.warn("[call] not left", error));
}

export function conferenceSession(sessionId: string): SessionKey {
  return { sessionType: "conference", sessionId };
}

/** The user goes back in. */
export function forgetLeave(app: AppRuntime, sessionId: string): void {
  app.resource(unheardLeaves).latest.delete(sessionId);
}

function repeatSoon(app: AppRuntime): void {
  const { latest, unheard, timer } = app.resource(unheardLeaves);
  timer.start(REPEAT_AFTER_MS, () => {
    const login = currentLogin(app);
    if (login && !isConnected(app)) return repeatSoon(app);
    const due = [...unheard].filter((session) => latest.get(session.sessionId) === session);
    unheard.clear();
    // The end of a login takes its devices out of every call.
    if (login) for (const session of due) leaveQuietly(app, login, session);
  });
}
