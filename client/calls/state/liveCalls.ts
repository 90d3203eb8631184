import { startPeriodicTask } from "../../core/scheduling/periodicTask.ts";
import type { RealtimeEventHandler } from "../../frame/contributions.ts";
import { payloadOf } from "../../frame/realtime/payloads.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import type { Call, InvitationResolution } from "../../records/call.ts";
import { keepListIfSame } from "../../records/sameRecord.ts";
import { defineResource, type AppRuntime, type Effect, type Feature } from "../../runtime/runtime.ts";
import { currentLogin, currentUserId, isConnected, loginSignal } from "../../session/login.ts";
import { getDeviceId } from "../../session/record/deviceId.ts";
import { releaseAllCallRooms, releaseParkedCallRoom } from "../engine/room/callRoomRegistry.ts";
import { callConfiguration, keepCallConfigured } from "./callConfiguration.ts";
import { resolveCallInvitation, isSameJson, localCallMedia, readCall, upsertCallSnapshot } from "./callIntake.ts";
import { miniSubscriptionEffect, presenceEffect } from "./callPresence.ts";
import { calls, callSigns, isLiveCall } from "./callState.ts";
import { activeSessionId, callView, showCall } from "./callView.ts";
import { conferenceJoins } from "./conferences/conferenceJoins.ts";
import { conferences } from "./conferenceState.ts";
import { conferenceView } from "./conferenceView.ts";
import { liveConferences } from "./conferences/liveConferences.ts";
import { precedesEntry } from "./lateNews.ts";
import { minimizeActiveSession, showListBesideConference } from "./minimizing.ts";
import { callAudioPlayer, ringEffect } from "./ringing.ts";
import { callMarksByConversation, findRingingCalls } from "./ringingRules.ts";
import { leaveOnceConnected } from "./unheardLeaves.ts";

interface CallSignal {
  call_id: string;
  from_user_id?: string;
  signal_type?: string;
}

const POLL_MS = 3000;

const callSignalsByCall = defineResource("callSignalsByCall", "account", () => new Map<string, object[]>());

const takeSnapshot: RealtimeEventHandler = (app, event) => {
  const snapshot = payloadOf<Call>(event, "id");
  const { endpoints } = app.slice(calls).get().callsById[snapshot.id] ?? {};
  if (!precedesEntry(event, endpoints)) upsertCallSnapshot(app, snapshot);
};

const takeNewCall: RealtimeEventHandler = (app, event) => {
  const snapshot = payloadOf<Call>(event, "id");
  upsertCallSnapshot(app, snapshot);
  const call = app.slice(calls).get().callsById[snapshot.id];
  // A call that this device has placed is shown by the tab that placed it, and by no other.
  const isNews = call && isLiveCall(call) && call.current_device_state !== "joined";
  if (isNews && !activeSessionId(app)) showCall(app, call.id);
};

const takeSignal: RealtimeEventHandler = (app, event) => {
  const signal = payloadOf<CallSignal>(event, "call_id");
  const id = [signal.call_id, event.occurred_at, signal.from_user_id, signal.signal_type].join(":");
  const held = app.resource(callSignalsByCall);
  held.set(signal.call_id, [...(held.get(signal.call_id) ?? []), { ...signal, id, occurred_at: event.occurred_at }]);
};

/** A session that ends by itself keeps the account's state, but no call may outlive it. */
const endWithLogin: Effect = {
  id: "calls.endWithLogin",
  inputs: (app) => [loginSignal(app)],
  run: (app) => loginSignal(app).addEventListener("abort", () => dropCalls(app)),
};

/** The desktop keeps a room for a view that may come back. A call that has ended, or given way to another, will not. */
const releaseWithPanel: Effect = {
  id: "calls.releaseWithPanel",
  inputs: (app) => [activeSessionId(app)],
  run(app) {
    const sessionId = activeSessionId(app);
    const userId = currentUserId(app);
    if (sessionId) return () => releaseParkedCallRoom(sessionId, userId, getDeviceId());
  },
};

const signsEffect: Effect = {
  id: "calls.signs",
  inputs: (app) => [app.slice(calls).get().callsById, activeSessionId(app)],
  run(app) {
    const { callsById } = app.slice(calls).get();
    const shownId = activeSessionId(app);
    const ringing = findRingingCalls(callsById, currentUserId(app));
    const marks = callMarksByConversation(callsById, currentUserId(app));
    app.slice(callSigns).set(({ callStateByConversation: held, waitingCalls }) => {
      const isWaiting = ({ id }: Call) => shownId !== "" || waitingCalls.some((waiting) => waiting.id === id);
      const beside = ringing.filter((call) => call.id !== shownId && isWaiting(call));
      return {
        // The last one is what the user has not heard of.
        incomingCall: ringing.at(-1) ?? null,
        waitingCalls: keepListIfSame(waitingCalls, beside),
        callStateByConversation: isSameJson(held, marks) ? held : marks,
      };
    });
  },
};

/** Whoever answers another call has ended the one before, and hears of that while the answer is on its way. */
const showEndText: Effect = {
  id: "calls.showEndText",
  inputs: (app) => [app.slice(callView).get().endText, app.slice(statusLine).get().busy],
  run(app) {
    const { endText } = app.slice(callView).get();
    if (!endText || app.slice(statusLine).get().busy) return;
    app.do.status.setNotice(endText);
    app.slice(callView).set({ endText: "" });
  },
};

/** Nothing tells this device that the camera's background was changed on another one. */
const readOwnBackground: Effect = {
  id: "calls.ownBackground",
  inputs: (app) => [activeSessionId(app)],
  run: (app) => void (activeSessionId(app) && app.do.session.refreshOwnProfile()),
};

/** Declining, muting and leaving have to work without a connection, when their code could no longer be loaded. */
const loadHandlers: Effect = {
  id: "calls.loadHandlers",
  inputs: (app) => [isConnected(app)],
  run: () =>
    void Promise.all([
      import("./callHandlers.ts"),
      import("./conferences/createConferenceHandlers.ts"),
      import("./conferences/conferenceManagement.ts"),
    ]).catch((error: unknown) => console.warn("[call] the code of its buttons has not loaded", error)),
};

const pollActiveCall: Effect = {
  id: "calls.poll",
  inputs: (app) => [app.slice(calls).get().activeCallId],
  run(app) {
    const { activeCallId } = app.slice(calls).get();
    if (!activeCallId) return;
    const poll = startPeriodicTask((signal) => {
      const login = currentLogin(app);
      return login && readCall(app, activeCallId, login, signal);
    }, POLL_MS);
    return () => poll.stop();
  },
};

export const liveCalls: Feature = {
  events: {
    "call.created": takeNewCall,
    "call.invite": takeNewCall,
    "call.updated": takeSnapshot,
    "call.ended": takeSnapshot,
    "call.participant.updated": takeSnapshot,
    "call.signal": takeSignal,
    "call.invite.resolved": (app, event) =>
      resolveCallInvitation(app, payloadOf<InvitationResolution>(event, "recipient_user_id")),
    ...liveConferences.events,
  },
  hears: {
    sidePanelsClosing(app, { toList }) {
      if (app.slice(calls).get().callMinimized || (toList && showListBesideConference(app))) return;
      minimizeActiveSession(app);
    },
  },
  effects: [
    loadHandlers,
    endWithLogin,
    releaseWithPanel,
    signsEffect,
    ...liveConferences.effects,
    ringEffect,
    keepCallConfigured,
    readOwnBackground,
    showEndText,
    pollActiveCall,
    leaveOnceConnected,
    miniSubscriptionEffect,
    presenceEffect,
  ],
};

function dropCalls(app: AppRuntime): void {
  releaseAllCallRooms();
  app.resource(callAudioPlayer).dispose();
  app.resource(localCallMedia).clear();
  app.slice(calls).set(calls.initial());
  app.slice(callView).set(callView.initial());
  app.slice(callConfiguration).set(callConfiguration.initial());
  app.resource(conferenceJoins).intents.clear();
  // What can be planned is asked once for an account.
  const { planningCapabilities } = app.slice(conferences).get();
  app.slice(conferences).set({ ...conferences.initial(), planningCapabilities });
  app.slice(conferenceView).set(conferenceView.initial());
}
