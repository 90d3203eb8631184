import type { MiniParticipantTile, ScreenShareLifecycleState } from "../../../shared/desktop/callPresence.ts";
import type { Call } from "../../records/call.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { calls, type CallsState, type MiniWindowJoinToken } from "./callState.ts";

export type CallPresentation = "full" | "mini" | "hidden";
export type PictureInPictureState = "closed" | "document" | "video";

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
  participantTiles: [],
};

/** How the active call is shown. It starts afresh with every other call. */
export const callView = defineSlice("callView", "account", () => ({
  callControls: IDLE_CONTROLS,
  miniWindowJoinToken: null as MiniWindowJoinToken | null,
  miniFrameHidden: false,
  pictureInPictureState: "closed" as PictureInPictureState,
  /** Hung up here, and the server has not confirmed it yet. */
  leavingCallId: "",
  /** The conversation that gave up the panel, and with it its media, so that this call could be looked at. */
  interruptedCallId: "",
}));

export function selectActiveCall({ callsById, activeCallId }: CallsState): Call | undefined {
  return callsById[activeCallId];
}

export function activeCallOf(app: AppRuntime): Call | undefined {
  return selectActiveCall(app.slice(calls).get());
}

/** An empty id closes the panel. */
export function setActiveCall(app: AppRuntime, activeCallId: string): void {
  if (app.slice(calls).get().activeCallId === activeCallId) return;
  const previous = activeCallOf(app);
  const waiting =
    previous?.current_device_state === "joined" ? previous.id : app.slice(callView).get().interruptedCallId;
  const interruptedCallId = activeCallId && waiting !== activeCallId ? waiting : "";
  app.slice(calls).set({ activeCallId, callMinimized: false });
  app.slice(callView).set({ ...callView.initial(), interruptedCallId });
}

/** Leaves the panel alone when it has gone on to another call. A conversation that this call interrupted goes on. */
export function closeCallPanel(app: AppRuntime, callId: string): void {
  const { interruptedCallId } = app.slice(callView).get();
  if (app.slice(calls).get().activeCallId === callId) setActiveCall(app, interruptedCallId);
  else if (interruptedCallId === callId) app.slice(callView).set({ interruptedCallId: "" });
}

export function updateCallUiState(app: AppRuntime, callId: string, callControls: CallUiState): void {
  if (app.slice(calls).get().activeCallId === callId) app.slice(callView).set({ callControls });
}
