import { desktopBridge } from "../../core/desktop/bridge.ts";
import {
  assertRecoveryCurrent,
  getSessionRecoverySnapshot,
  type SessionRecovery,
  setSessionRecoverySnapshot,
} from "../../core/recovery/sessionRecovery.ts";
import { writeStored } from "../../core/storage/webStorage.ts";
import type { AuthSession, TokenPair } from "../../records/session.ts";
import { isSameSessionRecord } from "../record/sessionRecordRules.ts";
import { clearStoredSession, readStoredSession, storedSessionOr } from "../record/sessionStore.ts";

/** Whose chats and drafts still wait on the device, also when the application is closed in the middle of a recovery. */
export const RECOVERING_USER_KEY = "velmo.auth.recovering";

/** True when a recovery is active afterwards. A second refusal joins the recovery that runs. */
export function beginSessionRecovery(session: AuthSession): boolean {
  if (getSessionRecoverySnapshot()) return true;
  if (!session.corporateLogin || !session.currentDevice?.device_id) return false;
  if (!isSameSessionRecord(storedSessionOr(session), session)) return false;
  const recovery = { source: { ...session, refreshToken: "" }, bridge: desktopBridge(), origin: location.origin };
  setSessionRecoverySnapshot({ recovery, phase: "clearing" });
  writeStored(RECOVERING_USER_KEY, session.user.id);
  void clearRecoveryCredentials(recovery);
  return true;
}

/** Wipes the refused credentials from the host and from every store; ends in the phase "ready" or "error". */
export async function clearRecoveryCredentials(recovery: SessionRecovery): Promise<void> {
  assertRecoveryCurrent(recovery);
  setSessionRecoverySnapshot({ recovery, phase: "clearing" });
  try {
    const bridge = desktopBridge();
    if (bridge && !(await bridge.setAuthToken("")).ok) throw new Error("Native credentials not cleared");
    assertRecoveryCurrent(recovery);
    assertRecoveryAccount(recovery);
    clearStoredSession(true);
    if (readStoredSession(true)) throw new Error("Credentials not cleared");
    setSessionRecoverySnapshot({ recovery, phase: "ready" });
  } catch (error) {
    console.warn("[session] recovery could not wipe the credentials", error);
    if (getSessionRecoverySnapshot()?.recovery === recovery) setSessionRecoverySnapshot({ recovery, phase: "error" });
  }
}

/** Fails when another window has stored a session that the recovery must not overwrite. */
export function assertRecoveryAccount({ source, savedResult }: SessionRecovery, reply?: TokenPair): void {
  const stored = readStoredSession(true);
  if (!stored || (savedResult && isSameSessionRecord(stored, savedResult))) return;
  const knownTokens =
    stored.accessToken === source.accessToken ||
    (stored.accessToken === reply?.access_token && stored.refreshToken === reply.refresh_token);
  const sameDevice = stored.currentDevice?.device_id === source.currentDevice?.device_id;
  if (stored.user.id !== source.user.id || !sameDevice || !knownTokens) {
    throw new Error("Account changed during recovery");
  }
}
