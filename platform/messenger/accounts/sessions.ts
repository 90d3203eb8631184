import { randomBytes, randomUUID } from "node:crypto";
import { Refusal } from "../http/replies.ts";
import type { Caller } from "../http/router.ts";
import type { Messenger } from "../messenger.ts";
import type { User } from "../organisation.ts";
import { readAccessToken, signAccessToken } from "./accessTokens.ts";
import { deviceOf, deviceRecord, ownUserRecord } from "./users.ts";

/** How a session was opened, where that was not by a code. */
interface Opening {
  /** The work identity of a corporate sign-on. */
  identityId?: string;
  /** Let in by another device, which proves nothing about the person. */
  paired?: boolean;
}

export interface Session extends Opening {
  id: string;
  user: User;
  deviceId: string;
  openedAt: number;
  /** A corporate session whose time has run out: good only for asking to have it confirmed. */
  lapsed?: boolean;
  refreshToken: string;
  /** Still good until the newest access token is used: the answer that replaced it may have been lost. */
  replacedRefreshToken?: string;
  lastSerial: number;
  /** Access tokens up to this one count as expired, whatever they say. */
  expiredSerial: number;
}

/** Where every way of signing in ends. Returns the answer for the client. */
export function signIn(
  messenger: Messenger,
  user: User,
  device: { deviceId: string; platform: string },
  opening: Opening = {},
) {
  if (user.suspended) throw new Refusal(403, "account_suspended", "Аккаунт приостановлен модератором.");
  if (!device.deviceId.trim()) throw new Refusal(400, "invalid_device", "Не удалось зарегистрировать устройство.");
  Object.assign(deviceOf(user, device.deviceId), { platform: device.platform, lastOnlineAt: Date.now() });
  const session: Session = {
    ...opening,
    id: randomUUID(),
    openedAt: Date.now(),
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
  if (!session || session.lapsed) throw new Refusal(401, "invalid_refresh_token", "Сессия истекла. Войдите снова.");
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
  messenger.happenings.emit("sessionEnded");
}

/** Ends a session whose device is about to get its successor: that device's socket is not told, or it would sign out. */
export function retireSession(messenger: Messenger, session: Session): void {
  stateOf(messenger).sessions.delete(session.id);
}

/** The session that a genuine token names, however old the token is. */
export function sessionOfToken(messenger: Messenger, token: string): Session | undefined {
  const { signingKey, sessions } = stateOf(messenger);
  return sessions.get(readAccessToken(signingKey, token)?.session_id ?? "");
}

export function checkAccessToken(messenger: Messenger, token: string): Caller | "expired" | "ended" {
  const { signingKey, sessions } = stateOf(messenger);
  const claims = readAccessToken(signingKey, token);
  const session = claims && sessions.get(claims.session_id);
  if (!claims || !session) return "ended";
  if (session.lapsed || claims.exp * 1000 <= Date.now() || claims.serial <= session.expiredSerial) return "expired";
  if (claims.serial === session.lastSerial) session.replacedRefreshToken = undefined;
  deviceOf(session.user, session.deviceId).lastOnlineAt = Date.now();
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

export function newSecret(): string {
  return randomBytes(32).toString("base64url");
}
