import { apiGetCall } from "../../core/endpoints/calls.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { isEndedCallStatus, type Call, type CallHistoryEntry, type InvitationResolution } from "../../records/call.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { currentUserId, type Login } from "../../session/login.ts";
import { getDeviceId } from "../../session/record/deviceId.ts";
import { hasGoneOnWithout, invitationOutcomeReceipt } from "./callEngagementRules.ts";
import { callInvitations } from "./CallInvitationTracker.ts";
import { applyLocalCallMedia, mergeCall, withInvitationResolved, type LocalCallMedia } from "./callMerge.ts";
import { callEndText, refusalText } from "./callNewsTexts.ts";
import { callActions, calls, isLiveCall } from "./callState.ts";
import { callTitle } from "./callTexts.ts";
import { activeSessionId, callView, closeCallPanel } from "./callView.ts";
import { ownInvitationGeneration, ringsHere } from "./ringingRules.ts";
import { forgetLeave } from "./unheardLeaves.ts";

export const localCallMedia = defineResource("localCallMedia", "account", () => new Map<string, LocalCallMedia>());

/** The one door for every snapshot of a call, whether an event, a reply or a poll has brought it. */
export function upsertCallSnapshot(app: AppRuntime, snapshot: Call): void {
  const userId = currentUserId(app);
  let stored = app.slice(calls).get().callsById[snapshot.id];
  // A reply that was on its way while the call ended must not bring it back.
  if (stored && isEndedCallStatus(stored) && isLiveCall(snapshot)) return;
  if (!app.resource(callInvitations).acceptSnapshot(snapshot, userId)) return;
  const outcome = invitationOutcomeReceipt(snapshot, userId);
  // The server may have dropped this device, say while it slept. Its earlier answer is no answer to a new invitation.
  if (stored && !outcome && invitationNumber(snapshot, userId) > invitationNumber(stored, userId)) {
    app.resource(localCallMedia).delete(snapshot.id);
    forgetLeave(app, snapshot.id);
    // Nor is it for this tab to go in when another one answers.
    if (ringsHere(snapshot, userId)) app.resource(callActions).lastByCall.delete(snapshot.id);
    stored = { ...stored, join_token: "", current_device_state: undefined };
  }
  const isResolved = outcome && app.resource(callInvitations).resolve(outcome);

  // Then the other tab speaks for this device.
  const { isInOtherTab } = app.slice(callView).get().callControls;
  if (isInOtherTab && activeSessionId(app) === snapshot.id) app.resource(localCallMedia).delete(snapshot.id);
  const incoming = applyLocalCallMedia(snapshot, app.resource(localCallMedia).get(snapshot.id), userId, getDeviceId());
  const call = mergeCall(stored && isResolved ? withInvitationResolved(stored, outcome) : stored, incoming);
  // The tabs of a browser are one device to the server. Only the one that answered may open the microphone.
  const hasJustJoined = call.current_device_state === "joined" && stored?.current_device_state !== "joined";
  if (stored && hasJustJoined && !app.resource(callActions).lastByCall.has(call.id)) closeCallPanel(app, call.id);
  storeCall(app, call);
  storeHistoryRow(app, historyRowOf(incoming, userId));
}

export function resolveCallInvitation(app: AppRuntime, resolution: InvitationResolution): void {
  if (resolution.recipient_user_id !== currentUserId(app) || !app.resource(callInvitations).resolve(resolution)) return;
  const stored = app.slice(calls).get().callsById[resolution.call_id ?? ""];
  if (!stored) return;
  storeCall(app, withInvitationResolved(stored, resolution));
  // The news of the call itself comes later, and until then it would look like a call that the user has placed.
  if (ringsHere(stored, currentUserId(app)) && resolution.reason !== "answered") closeCallPanel(app, stored.id);
}

/** Ends the calls that the list has seen end, and reads those that run. */
export async function reconcileCalls(app: AppRuntime, rows: readonly CallHistoryEntry[], login: Login): Promise<void> {
  if (!login.isCurrent()) return;
  for (const { call_id, status, ended_at } of rows.filter(isEndedCallStatus)) {
    const stored = app.slice(calls).get().callsById[call_id];
    if (stored) storeCall(app, { ...stored, status, ended_at });
  }
  await Promise.all(rows.filter(isLiveCall).map(({ call_id }) => readCall(app, call_id, login)));
}

/** A read that fails is left to the next one. */
export async function readCall(app: AppRuntime, callId: string, login: Login, signal?: AbortSignal): Promise<void> {
  const reply = await apiGetCall(login.accessToken, callId, signal).catch(() => null);
  if (reply && login.isCurrent() && !signal?.aborted) upsertCallSnapshot(app, reply.call);
}

export function isSameJson(one: unknown, other: unknown): boolean {
  return JSON.stringify(one) === JSON.stringify(other);
}

function invitationNumber(call: Call, userId: string): number {
  return ownInvitationGeneration(call, userId) ?? 1;
}

function storeCall(app: AppRuntime, call: Call): void {
  const { callsById } = app.slice(calls).get();
  const stored = callsById[call.id];
  const userId = currentUserId(app);
  if (!isSameJson(stored, call)) app.slice(calls).set({ callsById: { ...callsById, [call.id]: call } });
  // Hanging up closes the panel first, so whoever did that is told nothing.
  const isIn = stored?.current_device_state === "joined" && activeSessionId(app) === call.id;
  if (!isLiveCall(call) || (stored && hasGoneOnWithout(stored, call, userId))) {
    app.resource(localCallMedia).delete(call.id);
    closeCallPanel(app, call.id);
    withdrawFailure(app, call.id);
  }
  // The answer did arrive, and only the reply to it was lost.
  if (call.current_device_state === "joined") withdrawFailure(app, call.id);
  const news = isIn && refusalText(stored, call);
  if (news) app.do.status.setNotice(news);
  else if (isIn) app.slice(callView).set({ endText: callEndText(stored, call, userId) });
}

/** Left standing, it would seem to speak of the next call. */
function withdrawFailure(app: AppRuntime, callId: string): void {
  const { failure } = app.resource(callActions);
  const isShown = app.slice(statusLine).get().errorText === failure.text;
  if (failure.callId === callId && isShown) app.do.status.setErrorText("");
}

function storeHistoryRow(app: AppRuntime, row: CallHistoryEntry): void {
  const { callHistory } = app.slice(calls).get();
  const held = callHistory.find(({ call_id }) => call_id === row.call_id);
  if (isSameJson(held, row)) return;
  const rows = [...callHistory.filter((other) => other !== held), row];
  app.slice(calls).set({ callHistory: rows.sort((a, b) => (b.started_at ?? "").localeCompare(a.started_at ?? "")) });
}

/** As the server lists it: whoever was called has missed what the caller gave up. */
function historyRowOf(call: Call, userId: string): CallHistoryEntry {
  const own = call.participants.find(({ user_id }) => user_id === userId);
  return {
    call_id: call.id,
    origin_conversation_id: call.origin_conversation_id,
    kind: call.kind,
    status: own?.state === "missed" ? "missed" : call.status,
    started_at: call.created_at,
    answered_at: call.answered_at,
    ended_at: call.ended_at,
    participant_count: call.participants.length,
    title: callTitle(call, userId),
  };
}
