import type { AuthReply, AuthSession } from "../../records/session.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { holdSession } from "../lifecycle/heldSession.ts";
import { isSameSessionRecord } from "../record/sessionRecordRules.ts";
import { readStoredSession, saveSession } from "../record/sessionStore.ts";
import { currentSession } from "../sessionState.ts";

export const REAUTHENTICATED = "Корпоративный вход подтверждён. Аккаунт и чаты сохранены.";

/** Gives a corporate session the tokens of a confirmation by the same user on the same device. Applying one twice is fine. */
export function applyReauthentication(
  session: AuthSession | null,
  previousToken: string,
  reply: AuthReply,
): AuthSession {
  if (!session?.corporateLogin || !confirms(reply, session, previousToken)) {
    throw new Error("Reauthentication no longer belongs to the current session");
  }
  return {
    ...session,
    accessToken: reply.access_token,
    refreshToken: reply.refresh_token,
    currentDevice: { ...session.currentDevice, ...reply.current_device },
  };
}

function saveReauthentication(previousToken: string, reply: AuthReply): AuthSession {
  const confirmed = applyReauthentication(readStoredSession(), previousToken, reply);
  saveSession(confirmed);
  const stored = readStoredSession();
  assertStored(confirmed, stored);
  return stored;
}

/** A store may report success and still hold something else. */
export function assertStored(confirmed: AuthSession, stored: AuthSession | null): asserts stored {
  const sameDevice = stored?.currentDevice?.device_id === confirmed.currentDevice?.device_id;
  if (!sameDevice || !isSameSessionRecord(stored, confirmed)) throw new Error("Could not save reauthentication");
}

export function handleReauthenticated(app: AppRuntime, reply: AuthReply, previousToken: string): void {
  const confirmed = applyReauthentication(currentSession(app), previousToken, reply);
  saveReauthentication(previousToken, reply);
  holdSession(app, confirmed);
  app.do.status.setErrorText("");
  app.do.status.setStatusText(REAUTHENTICATED);
}

function confirms(reply: AuthReply, session: AuthSession, previousToken: string): boolean {
  const deviceId = session.currentDevice?.device_id;
  if (reply.user.id !== session.user.id || !deviceId || reply.current_device?.device_id !== deviceId) return false;
  if (!reply.access_token || !reply.refresh_token || reply.access_token === previousToken) return false;
  return session.accessToken === previousToken
    ? reply.refresh_token !== session.refreshToken
    : reply.access_token === session.accessToken && reply.refresh_token === session.refreshToken;
}
