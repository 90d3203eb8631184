import { isDesktop } from "../../core/desktop/bridge.ts";
import { desktopSetMiniWindowVisible } from "../../core/desktop/windows.ts";
import { layout } from "../../frame/layout/layoutState.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { calls, callSigns } from "./callState.ts";
import { conferences } from "./conferenceState.ts";
import { closeConferenceSidePanel } from "./conferences/sidePanel.ts";
import { activeCallOf, activeCallSession, callView, type CallSurfacePresentation, showCall } from "./callView.ts";

/** Tells whether it did: a phone has no corner for a call, and one that still rings has to be seen. */
export function minimizeActiveSession(app: AppRuntime): boolean {
  // Events carry no token, so the record may be without one until the next poll.
  const isTalking = activeCallOf(app)?.join_token || app.slice(callView).get().callControls.joined;
  const isHere = isTalking || activeCallSession(app)?.sessionType === "conference";
  if (!isHere || app.slice(layout).get().layoutMode === "phone") return false;
  app.slice(calls).set({ callMinimized: true });
  closeConferenceSidePanel(app);
  app.slice(callView).set({ miniFrameHidden: false });
  showDesktopMiniCallWindow({ hideMain: false });
  return true;
}

/** Whoever turns to the chat list wants to see it, and stays in the conference. Tells whether there was one. */
export function showListBesideConference(app: AppRuntime): boolean {
  const { activeConferenceId } = app.slice(conferences).get();
  if (!activeConferenceId || app.slice(layout).get().layoutMode === "phone") return false;
  app.slice(conferences).set({ isWorkspaceExpanded: false });
  return true;
}

export function returnToCall(app: AppRuntime): void {
  app.slice(calls).set({ callMinimized: false });
  app.slice(callView).set({ miniFrameHidden: false });
  hideDesktopMiniCallWindow();
}

/** For somebody who has asked to see this call. One that rings beside another has its banner. */
export function showCallInFull(app: AppRuntime, callId: string): void {
  const { waitingCalls } = app.slice(callSigns).get();
  if (showCall(app, callId)) returnToCall(app);
  else if (!waitingCalls.some(({ id }) => id === callId)) app.do.status.setNotice("Сначала завершите текущий звонок.");
}

export function showDesktopMiniCallWindow({ hideMain = true }: { hideMain?: boolean } = {}): void {
  void desktopSetMiniWindowVisible({ visible: true, pin: true, hideMain });
}

export function hideDesktopMiniCallWindow(): void {
  void desktopSetMiniWindowVisible({ visible: false });
}

/** A minimised call is seen in one place only: the compact window, the picture-in-picture window, or the frame. */
export function callSessionViewMode(
  minimized: boolean,
  view: ReturnType<typeof callView.initial>,
): CallSurfacePresentation {
  if (!minimized) return "full";
  return isDesktop() || view.miniFrameHidden || view.pictureInPictureState === "document" ? "hidden" : "mini";
}
