import { isRecord } from "../../../shared/untrusted.ts";
import { desktopBridge } from "../../core/desktop/bridge.ts";
import {
  assertNoSessionRecovery,
  assertRecoveryCurrent,
  getSessionRecoverySnapshot,
  type SessionRecovery,
} from "../../core/recovery/sessionRecovery.ts";
import { readStored, writeStored } from "../../core/storage/webStorage.ts";
import { isSameSession } from "../../core/tokens/accessToken.ts";
import type { AuthSession } from "../../records/session.ts";
import { isSameUserSession, mergeSessionRecord } from "./sessionRecordRules.ts";

// The stored copy of the session: in the host's encrypted store on the desktop, in local storage in a browser.

const SESSION_KEY = "velmo.auth.session";
const SAVE_RETRY_MS = 15_000;

const listeners = new Set<(session: AuthSession | null) => void>();
let signingOutToken = "";
/** A session that the storage has refused so far. It stands in for the stored one, whose tokens the server has retired. */
let unsaved: { session: AuthSession; retry: ReturnType<typeof setTimeout> } | null = null;

/** Throws when the host can't open its store; with `strict` also when local storage fails. */
export function readStoredSession(strict = false): AuthSession | null {
  if (unsaved) return unsaved.session;
  const bridge = desktopBridge();
  const { value, error } = bridge?.readSession?.() ?? {};
  if (error) throw new Error(error);
  if (isSession(value)) {
    writeStored(SESSION_KEY, null);
    return value;
  }
  const text = strict ? localStorage.getItem(SESSION_KEY) : readStored(SESSION_KEY);
  if (text === null) return null;
  const session = parseSession(text);
  if (!session) writeStored(SESSION_KEY, null);
  // On the desktop a local copy was left by an earlier version: it moves into the host's store.
  else if (bridge?.writeSession && !getSessionRecoverySnapshot()) saveSession(session);
  return session;
}

/** For comparisons with a session in use: a store that is locked just now hasn't changed. */
export function storedSessionOr(held: AuthSession): AuthSession | null {
  try {
    return readStoredSession();
  } catch {
    return held;
  }
}

export function saveSession(session: AuthSession, recovery?: SessionRecovery): void {
  if (recovery) assertRecoveryCurrent(recovery);
  else assertNoSessionRecovery();
  if (writeToHost(session, "Не удалось сохранить вход в системном хранилище.")) writeStored(SESSION_KEY, null);
  else if (!writeStored(SESSION_KEY, JSON.stringify(session))) return holdUnsaved(session);
  dropUnsaved();
  tell(session);
}

export function clearStoredSession(strict = false): void {
  dropUnsaved();
  tell(null);
  writeToHost(null, "Не удалось удалить сохранённый вход.");
  if (strict) localStorage.removeItem(SESSION_KEY);
  else writeStored(SESSION_KEY, null);
  signingOutToken = "";
}

export function updateStoredSession(fresh: AuthSession): void {
  const stored = storedSessionOr(fresh);
  if (isSameUserSession(stored, fresh)) saveOrHold(mergeSessionRecord(stored, fresh));
}

/** Never loses the new tokens: the server has already retired the old ones. */
export function replaceSessionTokens(
  session: AuthSession,
  accessToken: string,
  refreshToken: string,
  { user = session.user, currentDevice = session.currentDevice }: Partial<AuthSession> = {},
): AuthSession {
  const renewed = { ...session, accessToken, refreshToken, user, currentDevice };
  saveOrHold(renewed);
  return renewed;
}

export function markSessionSigningOut(session: AuthSession): void {
  signingOutToken = session.accessToken;
  tell(null);
}

export function isSigningOut(session: AuthSession | null): boolean {
  return isSameSession(session, signingOutToken);
}

/** The stored session, when the token belongs to it and it is not being signed out. */
export function readSessionForToken(token: string): AuthSession | null {
  const stored = readStoredSession();
  return isSameSession(stored, token) && !isSigningOut(stored) ? stored : null;
}

/** Calls `onEnd` when the token's login ends, in this window or in another. */
export function watchSessionEnd(token: string, onEnd: () => void): () => void {
  const check = (session: AuthSession | null) => {
    if (!isSameSession(session, token)) onEnd();
  };
  listeners.add(check);
  const stopWatching = watchOtherWindows(() => {
    let stored: AuthSession | null;
    try {
      stored = readStoredSession(true);
    } catch {
      stored = null;
    }
    check(stored);
  });
  return () => {
    listeners.delete(check);
    stopWatching();
  };
}

/** Calls `onChange` when another window of this origin has changed the stored session. */
export function watchOtherWindows(onChange: () => void): () => void {
  const listener = ({ key }: StorageEvent) => {
    if (key === null || key === SESSION_KEY) onChange();
  };
  window.addEventListener("storage", listener);
  return () => window.removeEventListener("storage", listener);
}

function saveOrHold(session: AuthSession): void {
  assertNoSessionRecovery();
  try {
    saveSession(session);
  } catch (error) {
    if (!unsaved) console.warn("[session] could not be saved; keeping it in memory", error);
    holdUnsaved(session);
  }
}

function holdUnsaved(session: AuthSession): void {
  dropUnsaved();
  const retry = setTimeout(() => {
    if (!getSessionRecoverySnapshot()) saveOrHold(session);
  }, SAVE_RETRY_MS);
  unsaved = { session, retry };
  tell(session);
}

function dropUnsaved(): void {
  clearTimeout(unsaved?.retry);
  unsaved = null;
}

/** False when there is no host to write to. */
function writeToHost(session: AuthSession | null, failureText: string): boolean {
  const outcome = desktopBridge()?.writeSession?.(session);
  if (!outcome) return false;
  if (outcome.error || !outcome.ok) throw new Error(outcome.error || failureText);
  return true;
}

function tell(session: AuthSession | null): void {
  for (const listener of listeners) listener(session);
}

function parseSession(text: string): AuthSession | null {
  try {
    const value: unknown = JSON.parse(text);
    return isSession(value) ? value : null;
  } catch {
    return null;
  }
}

function isSession(value: unknown): value is AuthSession {
  return (
    isRecord(value) &&
    typeof value.accessToken === "string" &&
    isRecord(value.user) &&
    typeof value.user.id === "string"
  );
}
