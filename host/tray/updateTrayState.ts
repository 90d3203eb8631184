import { isDeepStrictEqual } from "node:util";
import type { Outcome, TrayState } from "../../shared/desktop/bridge.ts";
import type { CallPresence } from "../../shared/desktop/callPresence.ts";
import { asRecord, isInteger, isRecord } from "../../shared/untrusted.ts";
import { isSignedInOrRoom } from "../bridge/senderTrust.ts";
import { syncCallFrameTicker } from "../calls/callFrameTicker.ts";
import {
  deliverCallPresence,
  getCallPresenceSessionKey,
  joinedSessionKey,
  setCallPresence,
} from "../calls/callPresence.ts";
import { syncMiniWindowVisibility } from "../calls/miniWindow.ts";
import { forgetScreenSources } from "../capture/shareRecovery.ts";
import type { HostState } from "../hostState.ts";
import { refreshTray } from "./tray.ts";
import { callControls } from "./trayMenu.ts";

/** Comes many times a second during a call, so each consequence follows only a change that concerns it. */
export function updateTrayState(host: HostState, request: unknown): Outcome {
  const update = asRecord(request);
  if (update.callPresence && !isSignedInOrRoom(host)) return { ok: false };

  const { lastKnownTrayState: stateBefore, lastKnownCallPresence: presenceBefore } = host;
  host.lastKnownTrayState = mergeTrayState(stateBefore, update);
  if ("callPresence" in update) replaceCallPresence(host, update.callPresence);
  const presence = host.lastKnownCallPresence;

  // Each control does what its label says, so a stale one would offer no way back.
  const controlsChanged = !isDeepStrictEqual(callControls(presenceBefore), callControls(presence));
  if (controlsChanged || !isDeepStrictEqual(stateBefore, host.lastKnownTrayState)) refreshTray(host);
  if (!isDeepStrictEqual(presenceBefore, presence)) deliverCallPresence(host);
  if (Boolean(presenceBefore) !== Boolean(presence)) syncMiniWindowVisibility(host, presenceBefore);
  syncCallFrameTicker(host);
  return { ok: true };
}

function mergeTrayState(state: TrayState, update: Record<string, unknown>): TrayState {
  const take = <Value>(next: unknown, current: Value) => (typeof next === typeof current ? (next as Value) : current);
  return {
    unreadCount: isInteger(update.unreadCount) ? update.unreadCount : state.unreadCount,
    badgeLabel: take(update.badgeLabel, state.badgeLabel),
    hasActiveCall: take(update.hasActiveCall, state.hasActiveCall),
    activeCallId: take(update.activeCallId, state.activeCallId),
    activeCallLabel: take(update.activeCallLabel, state.activeCallLabel),
    incomingCall: take(update.incomingCall, state.incomingCall),
  };
}

function replaceCallPresence(host: HostState, value: unknown): void {
  const keyBefore = getCallPresenceSessionKey(host.lastKnownCallPresence);
  setCallPresence(host, isRecord(value) ? (value as unknown as CallPresence) : null);
  // A source chosen for one call must never be shared in another without asking.
  const key = joinedSessionKey(host);
  if (!key || (keyBefore && keyBefore !== key)) forgetScreenSources(host);
}
