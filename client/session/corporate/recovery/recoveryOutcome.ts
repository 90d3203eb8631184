import {
  assertRecoveryCurrent,
  getSessionRecoverySnapshot,
  type SessionRecovery,
  setSessionRecoverySnapshot,
} from "../../../core/recovery/sessionRecovery.ts";
import type { AuthReply } from "../../../records/session.ts";
import { isSameSessionRecord } from "../../record/sessionRecordRules.ts";
import { readStoredSession, saveSession } from "../../record/sessionStore.ts";
import { applyReauthentication, assertStored } from "../reauthentication.ts";
import { assertRecoveryAccount, clearRecoveryCredentials } from "../recoveryCredentials.ts";

/** Runs before and after every request of the confirmation. */
export function assertRecoveryReady(recovery: SessionRecovery): void {
  assertWiped(recovery, "Session cleanup incomplete");
  const stored = readStoredSession(true);
  if (stored && !isSameSessionRecord(recovery.savedResult ?? null, stored)) {
    throw new Error("Account changed during recovery");
  }
}

/** Ends the recovery with a session of the same user and device, which the application then restores. */
export function saveRecoveredSession(recovery: SessionRecovery, reply: AuthReply): void {
  assertWiped(recovery, "Session cleanup incomplete");
  assertRecoveryAccount(recovery, reply);
  // Noted first: if the save gets half-way, the retry must not take what it finds for somebody else's.
  recovery.savedResult = applyReauthentication(recovery.source, recovery.source.accessToken, reply);
  saveSession(recovery.savedResult, recovery);
  assertStored(recovery.savedResult, readStoredSession(true));
  setSessionRecoverySnapshot(null);
}

/** Ends the recovery without a session. */
export async function finishRecoveryToSignIn(recovery: SessionRecovery): Promise<void> {
  await clearRecoveryCredentials(recovery);
  assertWiped(recovery, "Credentials not cleared");
  setSessionRecoverySnapshot(null);
}

function assertWiped(recovery: SessionRecovery, failure: string): void {
  assertRecoveryCurrent(recovery);
  if (getSessionRecoverySnapshot()?.phase !== "ready") throw new Error(failure);
}
