import type {
  CallSessionType,
  MiniParticipantTile,
  ScreenShareLifecycleState,
} from "../../../shared/desktop/callPresence.ts";
import type { Call } from "../../records/call.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { calls, type CallsState, type MiniWindowJoinToken } from "./callState.ts";
import { conferences } from "./conferenceState.ts";
import { closeConferenceSidePanel } from "./conferences/sidePanel.ts";

export type CallSurfacePresentation = "full" | "mini" | "hidden";
export type PictureInPictureState = "closed" | "document" | "video";

/** What the panel can show. This device is in the media room of one at a time. */
export interface SessionKey {
  readonly sessionType: CallSessionType;
  readonly sessionId: string;
}

/** What the panel reports of this device's media. */
export interface CallUiState {
  microphoneMuted: boolean;
  cameraEnabled: boolean;
  microphonePending: boolean;
  cameraPending: boolean;
  microphonePendingTargetMuted?: boolean;
  cameraPendingTargetEnabled?: boolean;
  screenSharing: boolean;
  screenShareLifecycleState: ScreenShareLifecycleState;
  screenShareStoppedNoticeVisible?: boolean;
  screenShareFullscreen: boolean;
  mediaFailure?: string;
  joined: boolean;
  /** Another tab has taken the media over. */
  isInOtherTab: boolean;
  participantTiles: MiniParticipantTile[];
}

const IDLE_CONTROLS: CallUiState = {
  microphoneMuted: false,
  cameraEnabled: false,
  microphonePending: false,
  cameraPending: false,
  screenSharing: false,
  screenShareLifecycleState: "idle",
  screenShareFullscreen: false,
  joined: false,
  isInOtherTab: false,
  participantTiles: [],
};

/** How the active session is shown. It starts afresh with every other one. */
export const callView = defineSlice("callView", "account", () => ({
  callControls: IDLE_CONTROLS,
  miniWindowJoinToken: null as MiniWindowJoinToken | null,
  miniFrameHidden: false,
  pictureInPictureState: "closed" as PictureInPictureState,
  /** Hung up here, and the server has not confirmed it yet. */
  leavingCallId: "",
  /** The conference whose organiser is asked whether to leave it or to end it for everybody. */
  conferenceEndChoice: "",
  /** The conversation that has just given up the panel, and with it its media, to the one that is here. */
  interrupted: null as SessionKey | null,
  /** Of the call that was here until it ended by itself, as long as the user has not been told. */
  endText: "",
}));

export function selectActiveCall({ callsById, activeCallId }: CallsState): Call | undefined {
  return callsById[activeCallId];
}

export function activeCallOf(app: AppRuntime): Call | undefined {
  return selectActiveCall(app.slice(calls).get());
}

export function activeCallSession(app: AppRuntime): SessionKey | null {
  const { activeCallId } = app.slice(calls).get();
  const { activeConferenceId } = app.slice(conferences).get();
  if (activeCallId) return { sessionType: "call", sessionId: activeCallId };
  return activeConferenceId ? { sessionType: "conference", sessionId: activeConferenceId } : null;
}

export function activeSessionId(app: AppRuntime): string {
  return activeCallSession(app)?.sessionId ?? "";
}

/** The conversation in the panel, which also holds its media: this device is in it, or waits there for an answer. */
export function conversationInPanel(app: AppRuntime): SessionKey | null {
  const session = activeCallSession(app);
  const isIn = session?.sessionType === "conference" || activeCallOf(app)?.current_device_state === "joined";
  return isIn ? session : null;
}

/** To look at a call must silence nobody, so a conversation keeps the panel. Tells whether the call has it. */
export function showCall(app: AppRuntime, callId: string): boolean {
  const held = conversationInPanel(app);
  if (held && held.sessionId !== callId) return false;
  setActiveSession(app, { sessionType: "call", sessionId: callId });
  return true;
}

const interruptionQuestion = defineResource("interruptionQuestion", "account", () => ({ end: new AbortController() }));

/** Takes away the question whether to leave what is in the panel for another call, and gives the signal for the next. */
export function endInterruptionQuestion(app: AppRuntime): AbortSignal {
  const question = app.resource(interruptionQuestion);
  question.end.abort();
  question.end = new AbortController();
  return question.end.signal;
}

/** Null closes the panel. What was asked about the session in it goes with it. */
export function setActiveSession(app: AppRuntime, next: SessionKey | null): void {
  if (activeCallSession(app)?.sessionId === next?.sessionId) return;
  endInterruptionQuestion(app);
  const interrupted = next && conversationInPanel(app);
  const idOf = (type: CallSessionType) => (next?.sessionType === type ? next.sessionId : "");
  app.slice(conferences).set({ activeConferenceId: idOf("conference"), isWorkspaceExpanded: true });
  app.slice(calls).set({ activeCallId: idOf("call"), callMinimized: false });
  app.slice(callView).set({ ...callView.initial(), interrupted });
  closeConferenceSidePanel(app);
}

/** Leaves the panel alone when it has gone on to another session. */
export function closeCallPanel(app: AppRuntime, sessionId: string): void {
  const { interrupted } = app.slice(callView).get();
  if (activeSessionId(app) === sessionId) setActiveSession(app, null);
  else if (interrupted?.sessionId === sessionId) app.slice(callView).set({ interrupted: null });
}

export function closeEndChoice(app: AppRuntime): void {
  app.slice(callView).set({ conferenceEndChoice: "" });
}

/** Until the call is minimised again. */
export function hideMiniFrame(app: AppRuntime): void {
  app.slice(callView).set({ miniFrameHidden: true });
}

export function notePictureInPicture(app: AppRuntime, pictureInPictureState: PictureInPictureState): void {
  app.slice(callView).set({ pictureInPictureState });
}

export function updateCallUiState(app: AppRuntime, sessionId: string, callControls: CallUiState): void {
  if (activeSessionId(app) === sessionId) app.slice(callView).set({ callControls });
}
