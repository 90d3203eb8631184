import { messageOf } from "../../../shared/untrusted.ts";
import { canCallChat } from "../../conversations/display/serviceChats.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { findConversation } from "../../conversations/list/conversationList.ts";
import { serviceQueues } from "../../conversations/serviceQueues/serviceQueues.ts";
import { isDesktop } from "../../core/desktop/bridge.ts";
import {
  apiAnswerCall,
  apiDeclineCall,
  apiGetCall,
  apiInviteToCall,
  apiLeaveCall,
  apiSetCallParticipantMedia,
  apiStartCall,
  type CallReply,
  type ParticipantMediaChange,
} from "../../core/endpoints/calls.ts";
import { abortableDelay } from "../../core/scheduling/abortableDelay.ts";
import { serializeByKey } from "../../core/scheduling/serialQueue.ts";
import { layout } from "../../frame/layout/layoutState.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import type { Call, CallKind } from "../../records/call.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin, currentUserId, type Login } from "../../session/login.ts";
import { getDeviceId } from "../../session/record/deviceId.ts";
import { beginStartupTrace } from "../engine/diagnostics/startupTraces.ts";
import { releaseParkedCallRoom } from "../engine/room/callRoomRegistry.ts";
import { refreshCallConfig } from "./callConfiguration.ts";
import { localCallMedia, readCall, resolveCallInvitation, upsertCallSnapshot } from "./callIntake.ts";
import type { LocalCallMedia } from "./callMerge.ts";
import { callEndText, refusalText } from "./callNewsTexts.ts";
import { callActions, calls, isLiveCall } from "./callState.ts";
import { activeCallOf, callView, closeCallPanel, setActiveSession } from "./callView.ts";
import { beginEntry, type Entry, leaveInterruptedSession, mayInterrupt } from "./interruption.ts";
import { hideDesktopMiniCallWindow, returnToCall, showCallInFull } from "./minimizing.ts";
import { refreshCalls } from "./refreshCalls.ts";
import { callAudioPlayer, silenceOwnInvitation } from "./ringing.ts";
import { ownInvitationGeneration } from "./ringingRules.ts";
import { forgetLeave, leaveByPress, leaveQuietly } from "./unheardLeaves.ts";

/** Each tells of its own failure on the error line. */
export interface CallHandlers {
  /**
   * Calls the other side of a chat: a person, or those who answer in a queue. A button names its chat, since another may
   * be open once this code has come.
   */
  startConversationCall(kind: CallKind, conversationId?: string): Promise<void>;
  /** Opens the direct chat with that person, and calls there. */
  callPerson(userId: string, kind: CallKind): Promise<void>;
  /** For a call that was placed together with its chat, at the press that began the entry. */
  enterPlacedCall(reply: CallReply, entry: Entry): Promise<void>;
  /** Also joins a call that runs on another device. */
  answerCall(callId: string, videoEnabled: boolean): Promise<Call | undefined>;
  declineCall(callId: string): Promise<void>;
  leaveCall(callId: string): Promise<void>;
  updateCallParticipantMedia(callId: string, change: ParticipantMediaChange): Promise<void>;
  inviteCallParticipants(callId: string, userIds: readonly string[]): Promise<void>;
  /** Shows a running call in full, unless this device is in another conversation. */
  openCall(callId: string): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    calls: CallHandlers;
  }
}

const TOKEN_WAITS_MS = [0, 200, 500, 1000, 2000];
const FOLLOW_UP_READS_MS = [250, 750, 1500, 3000];

export function createCallHandlers(app: AppRuntime): CallHandlers {
  const storedCall = (callId: string) => app.slice(calls).get().callsById[callId];
  const ownGeneration = (callId: string) => ownInvitationGeneration(storedCall(callId), currentUserId(app));
  let placingFor: Login | null = null;

  /** The login, current only until the next action on the same call. */
  function beginCallAction(callId: string, login: Login): Login {
    const actions = app.resource(callActions);
    const generation = ++actions.callActionGeneration;
    actions.lastByCall.set(callId, generation);
    forgetLeave(app, callId);
    return { ...login, isCurrent: () => login.isCurrent() && actions.lastByCall.get(callId) === generation };
  }

  /** Nobody waits for the end of it: a busy shell would lock the form that the user goes back to. */
  function attemptBehind<Result>(action: Login, whatFailed: string, work: () => Promise<Result>, callId = "") {
    app.do.status.setErrorText("");
    return work().catch((error: unknown) => {
      if (!action.isCurrent()) return undefined;
      app.do.status.showFailedAction(error, whatFailed);
      app.resource(callActions).failure = { callId, text: app.slice(statusLine).get().errorText };
      return undefined;
    });
  }

  function attempt<Result>(action: Login, whatFailed: string, work: () => Promise<Result>, callId?: string) {
    return attemptBehind(action, whatFailed, () => app.do.status.whileBusy(work), callId);
  }

  function choose(callId: string, choices: LocalCallMedia) {
    const held = app.resource(localCallMedia);
    held.set(callId, { ...held.get(callId), ...choices });
  }

  /** Tells whether the call still runs. */
  function take(call: Call): boolean {
    upsertCallSnapshot(app, call);
    const stored = storedCall(call.id);
    return stored !== undefined && isLiveCall(stored);
  }

  async function enter(
    reply: CallReply,
    videoEnabled: boolean,
    action: Login,
    entry: Entry,
  ): Promise<Call | undefined> {
    const call = await waitForCallJoinToken(action, reply.call);
    if (!action.isCurrent()) return undefined;
    if (entry.isOvertaken()) {
      // The others would wait for somebody who is in another conversation.
      leaveQuietly(app, action, { sessionType: "call", sessionId: call.id });
      return undefined;
    }
    choose(call.id, { videoEnabled, joined: true });
    if (!take(call)) {
      // It was over before the panel could open.
      const now = storedCall(call.id) ?? call;
      app.do.status.setNotice(refusalText(call, now) || callEndText(call, now, currentUserId(app)));
      return undefined;
    }
    entry.complete();
    setActiveSession(app, { sessionType: "call", sessionId: call.id });
    // The compact window of the call before would stay in front of the panel.
    if (!app.slice(layout).get().isBackground) hideDesktopMiniCallWindow();
    leaveInterruptedSession(app, action);
    refreshCallAfterAnswer(call.id, action);
    return call;
  }

  function refreshCallAfterAnswer(callId: string, action: Login) {
    for (const delay of FOLLOW_UP_READS_MS) {
      setTimeout(() => void (app.running && action.isCurrent() && readCall(app, callId, action)), delay);
    }
  }

  async function callChat(
    kind: CallKind,
    entry: Entry,
    conversationId = app.slice(openConversation).get().activeConversationId,
  ): Promise<void> {
    const login = currentLogin(app);
    const chat = findConversation(app, conversationId);
    if (!login || !chat || !canCallChat(app.slice(serviceQueues).get(), chat)) return;
    if (chat.calls_enabled === false) return app.do.status.setErrorText("Звонки в этом чате выключены.");
    if (activeCallOf(app)?.origin_conversation_id === chat.id) return returnToCall(app);
    if (entry.isOvertaken() || !(await mayInterrupt(app)) || placingFor?.isCurrent()) return;
    placingFor = login;
    await attempt(login, "Не удалось начать звонок", async () => {
      await refreshCallConfig(app);
      if (!login.isCurrent() || entry.isOvertaken()) return;
      const reply = await apiStartCall(login.accessToken, { conversationId: chat.id, kind });
      if (login.isCurrent()) await enter(reply, kind === "video", beginCallAction(reply.call.id, login), entry);
    });
    if (placingFor === login) placingFor = null;
  }

  return {
    startConversationCall: (kind, conversationId) => callChat(kind, beginEntry(app), conversationId),

    async enterPlacedCall(reply, entry) {
      const login = currentLogin(app);
      if (!login) return;
      await enter(reply, reply.call.kind === "video", beginCallAction(reply.call.id, login), entry);
    },

    async callPerson(userId, kind) {
      const entry = beginEntry(app);
      if (await app.do.opening.openDirectChat(userId)) await callChat(kind, entry);
    },

    async answerCall(callId, videoEnabled) {
      if (!(await mayInterrupt(app, callId))) return undefined;
      const login = currentLogin(app);
      if (!login) return void logOnDesktop("answer call skipped", { callId, videoEnabled, reason: "missing_session" });
      beginStartupTrace(callId, "direct");
      silenceOwnInvitation(app, callId);
      const action = beginCallAction(callId, login);
      const entry = beginEntry(app);
      const answer = async () => {
        const invitationGeneration = ownGeneration(callId);
        const answering = apiAnswerCall(login.accessToken, callId, { videoEnabled, invitationGeneration });
        answering.catch((error: unknown) => {
          if (action.isCurrent())
            logOnDesktop("answer call failed", { callId, videoEnabled, message: messageOf(error) });
        });
        const [reply] = await Promise.all([answering, refreshCallConfig(app)]);
        return enter(reply, videoEnabled, action, entry);
      };
      return attempt(action, "Не удалось принять звонок", answer, callId);
    },

    async declineCall(callId) {
      const login = currentLogin(app);
      if (!login) return;
      silenceOwnInvitation(app, callId);
      const action = beginCallAction(callId, login);
      app.resource(localCallMedia).delete(callId);
      const generation = ownGeneration(callId);
      // It rings no more, whatever the server answers.
      resolveCallInvitation(app, {
        call_id: callId,
        recipient_user_id: currentUserId(app),
        invitation_generation: generation ?? 1,
        reason: "declined",
      });
      closeCallPanel(app, callId);
      await attemptBehind(action, "Не удалось отклонить звонок", async () => {
        const { call } = await apiDeclineCall(login.accessToken, callId, generation);
        if (!action.isCurrent()) return;
        upsertCallSnapshot(app, call);
        await refreshCalls(app);
      });
    },

    async leaveCall(callId) {
      const login = currentLogin(app);
      if (!login) return;
      // The tray hangs up a call that still rings in the same way.
      silenceOwnInvitation(app, callId);
      app.resource(callAudioPlayer).silenceCall(callId);
      const action = beginCallAction(callId, login);
      releaseParkedCallRoom(callId, currentUserId(app), getDeviceId());
      closeCallPanel(app, callId);
      app.resource(localCallMedia).delete(callId);
      app.slice(callView).set({ leavingCallId: callId });
      await attemptBehind(action, "Не удалось завершить звонок", async () => {
        const session = { sessionType: "call", sessionId: callId } as const;
        const reply = await leaveByPress(app, action, session, apiLeaveCall(login.accessToken, callId));
        if (!reply || !action.isCurrent()) return;
        upsertCallSnapshot(app, reply.call);
        await refreshCalls(app);
      });
      if (app.slice(callView).get().leavingCallId === callId) app.slice(callView).set({ leavingCallId: "" });
    },

    async updateCallParticipantMedia(callId, change) {
      const login = currentLogin(app);
      if (!login) return;
      const { videoEnabled, microphoneMuted } = change;
      if (videoEnabled !== undefined) choose(callId, { videoEnabled });
      if (microphoneMuted !== undefined) choose(callId, { microphoneMuted });
      // A reply that the hanging up has overtaken would say that this device is still in the call.
      const { lastByCall } = app.resource(callActions);
      const generation = lastByCall.get(callId);
      const isCurrent = () => login.isCurrent() && lastByCall.get(callId) === generation;
      try {
        const { call } = await serializeByKey(`call:${callId}`, () =>
          apiSetCallParticipantMedia(login.accessToken, callId, change),
        );
        if (isCurrent()) upsertCallSnapshot(app, call);
      } catch (error) {
        if (isCurrent()) app.do.status.showError(error, "Не удалось обновить состояние звонка");
      }
    },

    async inviteCallParticipants(callId, userIds) {
      const login = currentLogin(app);
      if (!login || userIds.length === 0) return;
      await attempt(login, "Не удалось пригласить участников", async () => {
        const { call } = await apiInviteToCall(login.accessToken, callId, userIds);
        if (!login.isCurrent()) return;
        upsertCallSnapshot(app, call);
        await refreshCalls(app);
      });
    },

    async openCall(callId) {
      const login = currentLogin(app);
      if (!login) return;
      await attempt(login, "Не удалось открыть звонок", async () => {
        const [{ call }] = await Promise.all([apiGetCall(login.accessToken, callId), refreshCallConfig(app)]);
        if (!login.isCurrent()) return;
        if (!take(call)) app.do.status.setNotice("Звонок завершён");
        else showCallInFull(app, callId);
      });
    },
  };
}

/** A server may issue the key to the media room a moment after the call. Without one, the last reading is shown. */
async function waitForCallJoinToken(action: Login, given: Call): Promise<Call> {
  let call = given;
  for (const delay of TOKEN_WAITS_MS) {
    if (call.join_token?.trim() || !action.isCurrent()) break;
    await abortableDelay(delay);
    call = (await apiGetCall(action.accessToken, call.id).catch(() => null))?.call ?? call;
  }
  return call;
}

function logOnDesktop(what: string, facts: object): void {
  if (isDesktop()) console.warn(`[desktop-qa] ${what}`, JSON.stringify(facts));
}
