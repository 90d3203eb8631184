// While a corporate session is being recovered, nothing may use its credentials, and no answer that was asked for
// before may be delivered. Whoever uses the credentials takes a `recoveryGuard()` and calls it after every wait.
import type { DesktopBridge } from "../../../shared/desktop/bridge.ts";
import type { AuthSession } from "../../records/session.ts";
import { desktopBridge } from "../desktop/bridge.ts";

export interface SessionRecovery {
  /** The refused session, without its refresh token. */
  source: AuthSession;
  bridge: DesktopBridge | null | undefined;
  origin: string;
  savedResult?: AuthSession;
}

/** The credentials are being wiped, have been wiped, or could not be wiped. */
export type SessionRecoveryPhase = "clearing" | "ready" | "error";

export interface SessionRecoverySnapshot {
  recovery: SessionRecovery;
  phase: SessionRecoveryPhase;
}

let snapshot: SessionRecoverySnapshot | null = null;
let generation = 0;
const listeners = new Set<() => void>();

export function getSessionRecoverySnapshot(): SessionRecoverySnapshot | null {
  return snapshot;
}

export function getSessionRecoveryGeneration(): number {
  return generation;
}

export function subscribeSessionRecovery(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export function setSessionRecoverySnapshot(next: SessionRecoverySnapshot | null): void {
  if (next?.recovery !== snapshot?.recovery) generation += 1;
  snapshot = next;
  for (const listener of listeners) listener();
}

export function assertRecoveryCurrent(recovery: SessionRecovery): void {
  const samePage = (recovery.bridge ?? null) === desktopBridge() && recovery.origin === globalThis.location?.origin;
  if (snapshot?.recovery !== recovery || !samePage) throw new Error("Session recovery changed");
}

export function assertNoSessionRecovery(since = generation): void {
  if (snapshot || since !== generation) throw new Error("Подтвердите корпоративный вход, чтобы продолжить.");
}

/** Throws during a recovery. The returned check also throws when one has come and gone since. */
export function recoveryGuard(): () => void {
  const since = generation;
  assertNoSessionRecovery(since);
  return () => assertNoSessionRecovery(since);
}
