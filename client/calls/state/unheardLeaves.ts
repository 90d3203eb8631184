import { isTransientRequestError } from "../../conversations/loadFailure.ts";
import { apiLeaveCall } from "../../core/endpoints/calls.ts";
import { apiLeaveConference } from "../../core/endpoints/conferences.ts";
import { createAccountTimer } from "../../runtime/accountTimer.ts";
import { type AppRuntime, defineResource, type Effect } from "../../runtime/runtime.ts";
import { currentLogin, isConnected, type Login } from "../../session/login.ts";
import { activeSessionId, callView, type SessionKey } from "./callView.ts";

const FIRST_PAUSE_MS = 2000;
const LONGEST_PAUSE_MS = 60_000;

/** Left here while the server was out of reach. To the others, this device is still there and silent. */
const unheardLeaves = defineResource("unheardLeaves", "account", (app) => ({
  /** How each session was last left. Holds none that the user has gone back to, even while the leaving is on its way. */
  latest: new Map<string, SessionKey>(),
  unheard: new Set<SessionKey>(),
  timer: createAccountTimer(app),
  /** Before the next try. It grows for as long as the server is out of reach. */
  pauseMs: FIRST_PAUSE_MS,
}));

/** If this request does not reach the server, the session is left again until the server has heard of it. */
export async function leaveUntilHeard<Reply>(app: AppRuntime, session: SessionKey, leaving: Promise<Reply>) {
  const { account } = app;
  const held = app.resource(unheardLeaves);
  held.latest.set(session.sessionId, session);
  try {
    const reply = await leaving;
    held.pauseMs = FIRST_PAUSE_MS;
    return reply;
  } catch (error) {
    if (app.account === account && isTransientRequestError(error)) {
      held.unheard.add(session);
      held.timer.start(held.pauseMs, () => repeatLeaves(app));
      held.pauseMs = Math.min(2 * held.pauseMs, LONGEST_PAUSE_MS);
    }
    throw error;
  }
}

/** For a press. The user is out even if the server does not know it, which gives no reply: the others hear of it later. */
export async function leaveByPress<Reply>(
  app: AppRuntime,
  action: Login,
  session: SessionKey,
  leaving: Promise<Reply>,
): Promise<Reply | undefined> {
  try {
    return await leaveUntilHeard(app, session, leaving);
  } catch (error) {
    if (!isTransientRequestError(error)) throw error;
    if (action.isCurrent()) {
      app.do.status.setNotice("Вы вышли из разговора. Остальные узнают об этом, когда появится связь.");
    }
    return undefined;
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

/** The user goes back in, or is called anew: leaving would now decline that. */
export function forgetLeave(app: AppRuntime, sessionId: string): void {
  app.resource(unheardLeaves).latest.delete(sessionId);
}

/** Nobody has to sit out the pause, nor to wait for this: requests may get through where a socket never opens. */
export const leaveOnceConnected: Effect = {
  id: "calls.leaveOnceConnected",
  inputs: (app) => [isConnected(app)],
  run: (app) => void (isConnected(app) && repeatLeaves(app)),
};

function repeatLeaves(app: AppRuntime): void {
  const { latest, unheard, timer } = app.resource(unheardLeaves);
  timer.cancel();
  const due = [...unheard].filter((session) => latest.get(session.sessionId) === session);
  unheard.clear();
  const login = currentLogin(app);
  // The end of a login takes its devices out of every call.
  if (!login) return;
  for (const session of due) if (!isOnHere(app, session)) leaveQuietly(app, login, session);
}

/** The list of calls leads back into one that the server takes this device to be in, without another answer. */
function isOnHere(app: AppRuntime, { sessionId }: SessionKey): boolean {
  return [activeSessionId(app), app.slice(callView).get().interrupted?.sessionId].includes(sessionId);
}
