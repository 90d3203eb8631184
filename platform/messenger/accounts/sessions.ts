import { randomBytes, randomUUID } from "node:crypto";
import { Refusal } from "../http/replies.ts";
import type { Caller } from "../http/router.ts";
import type { Messenger } from "../messenger.ts";
import type { User } from "../organisation.ts";
import { readAccessToken, signAccessToken } from "./accessTokens.ts";
import { deviceOf, deviceRecord, ownUserRecord } from "./users.ts";

export interface Session {
  id: string;
  user: User;
  deviceId: string;
  refreshToken: string;
  /** Still good until the newest access token is used: the answer that replaced it may have been lost. */
  replacedRefreshToken?: string;
  lastSerial: number;
  /** Access tokens up to this one count as expired, whatever they say. */
  expiredSerial: number;
}

/** Where every way of signing in ends. Returns the answer for the client. */
export function signIn(messenger: Messenger, user: User, device: { deviceId: string; platform: string }) {
  if (!device.deviceId.trim()) throw new Refusal(400, "invalid_device", "Не удалось зарегистрировать устройство.");
  deviceOf(user, device.deviceId).platform = device.platform;
  const session: Session = {
    id: randomUUID(),
    user,
    deviceId: device.deviceId,
    refreshToken: newSecret(),
    lastSerial: 0,
    expiredSerial: 0,
  };
  stateOf(messenger).sessions.set(session.id, session);
  return { ...issueTokens(messenger, session), user: ownUserRecord(user) };
}

export function refreshSession(messenger: Messenger, refreshToken: string) {
  const session = sessionByRefreshToken(messenger, refreshToken);
  if (!session) throw new Refusal(401, "invalid_refresh_token", "Сессия истекла. Войдите снова.");
  if (refreshToken === session.refreshToken) {
    session.replacedRefreshToken = refreshToken;
    session.refreshToken = newSecret();
  }
  return issueTokens(messenger, session);
}

export function sessionByRefreshToken(messenger: Messenger, token: string): Session | undefined {
  return sessionsOf(messenger).find((session) => [session.refreshToken, session.replacedRefreshToken].includes(token));
}

/** Without a user, everyone's. */
export function sessionsOf(messenger: Messenger, userId?: string): Session[] {
  return [...stateOf(messenger).sessions.values()].filter((session) => !userId || session.user.id === userId);
}

export function endSession(messenger: Messenger, session: Session): void {
  stateOf(messenger).sessions.delete(session.id);
  messenger.realtime.endSession(session.user.id, session.id);
}

export function checkAccessToken(messenger: Messenger, token: string): Caller | "expired" | "ended" {
  const { signingKey, sessions } = stateOf(messenger);
  const claims = readAccessToken(signingKey, token);
  const session = claims && sessions.get(claims.session_id);
  if (!claims || !session) return "ended";
  if (claims.exp * 1000 <= Date.now() || claims.serial <= session.expiredSerial) return "expired";
  if (claims.serial === session.lastSerial) session.replacedRefreshToken = undefined;
  return { user: session.user, sessionId: session.id, deviceId: session.deviceId };
}

export function authenticate(messenger: Messenger, token: string): Caller {
  const caller = checkAccessToken(messenger, token);
  if (caller === "expired") throw new Refusal(401, "token_expired", "Срок действия входа истёк.");
  if (caller === "ended") throw new Refusal(401, "unauthorized", "Войдите снова.");
  return caller;
}

function issueTokens(messenger: Messenger, session: Session) {
  session.lastSerial += 1;
  return {
    access_token: signAccessToken(stateOf(messenger).signingKey, {
      sub: session.user.id,
      session_id: session.id,
      exp: Math.ceil(Date.now() / 1000 + messenger.settings.accessTokenSeconds),
      serial: session.lastSerial,
    }),
    refresh_token: session.refreshToken,
    current_device: deviceRecord(session.user, session.deviceId),
  };
}

function stateOf(messenger: Messenger) {
  return messenger.keep("sessions", () => ({ signingKey: newSecret(), sessions: new Map<string, Session>() }));
}

function newSecret(): string {
  return randomBytes(32).toString("base64url");
}
