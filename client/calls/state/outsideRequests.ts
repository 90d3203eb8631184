import type { NotificationAction } from "../../../shared/desktop/bridge.ts";
import { trimmedText } from "../../../shared/untrusted.ts";
import { getDesktopState } from "../../core/desktop/desktopState.ts";
import { desktopSetScreenSource, pickDefaultScreenSource } from "../../core/desktop/mediaCapture.ts";
import { desktopFocusWindow } from "../../core/desktop/windows.ts";
import { abortableDelay } from "../../core/scheduling/abortableDelay.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { isAdmitted } from "../../session/terms/termsState.ts";
import { calls, isLiveCall } from "./callState.ts";
import { callView } from "./callView.ts";
import { conferences } from "./conferenceState.ts";
import { DESKTOP_CALL_ACTION_EVENT, isPanelAction } from "./desktopCallActions.ts";
import { readDesktopCallAction, readScreenSourceParam } from "./desktopCallActions.ts";
import { returnToCall, showCallInFull } from "./minimizing.ts";

/** From the tray, the compact window or a notification. */
type HostCallRequest = Pick<NotificationAction, "action" | "callId" | "sessionId" | "sessionType">;

/** What reaches a call from outside the main window. */
export interface OutsideCallHandlers {
  followCallAction(request: HostCallRequest): Promise<void>;
  openCallLink(callId: string, link: string): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    outsideCalls: OutsideCallHandlers;
  }
}

const LINK_ACTION_DELAY_MS = 2500;
const ROOM_SETTLE_MS = 1500;
const LONGEST_WAIT_MS = 8000;
const LOOK_EVERY_MS = 100;

export function createOutsideCallHandlers(app: AppRuntime): OutsideCallHandlers {
  /** Tells whether the call is known and still runs. */
  function showHeldCall(callId: string): boolean {
    const call = app.slice(calls).get().callsById[callId];
    if (!call || !isLiveCall(call)) return false;
    showCallInFull(app, callId);
    return true;
  }

  async function showInCallsSection(callId: string) {
    // Not as a press on the tab would: that minimises the call, and the compact window would flash up.
    app.do.navigation.showInList({ sidebarFilter: "calls" });
    if (!showHeldCall(callId)) await app.do.calls.openCall(callId);
  }

  async function followConferenceAction(action: string | undefined, conferenceId: string) {
    if (action === "hangup") {
      await app.do.conferences.declineConference(conferenceId);
      // An organiser is asked something, and the window may be out of sight.
      if (!app.slice(callView).get().conferenceEndChoice) return;
    }
    void desktopFocusWindow();
    if (app.slice(conferences).get().activeConferenceId === conferenceId) return returnToCall(app);
    app.do.navigation.selectSidebarFilter("calls");
    await app.do.conferences.openConferenceById(conferenceId);
  }

  /** For testers' scripts. Any web page can raise a link, so the application that people install never acts on one. */
  async function runLinkAction(callId: string, link: string) {
    const action = readDesktopCallAction(link);
    const login = currentLogin(app);
    if (!action || !login || (await getDesktopState())?.isPackaged !== false) return;
    await abortableDelay(LINK_ACTION_DELAY_MS);
    if (!login.isCurrent()) return;
    console.info("[desktop-qa] call link action", JSON.stringify({ action, callId }));

    const sharesScreen = action === "toggle-screen-share" || action === "start-screen-share";
    if (sharesScreen || !isPanelAction(action)) {
      const call = await app.do.calls.answerCall(callId, action !== "answer-audio");
      const outcome = {
        answered: Boolean(call),
        status: call?.status,
        deviceState: call?.current_device_state,
        hasJoinToken: Boolean(call?.join_token),
        endpoints: call?.endpoints?.length ?? 0,
      };
      console.info("[desktop-qa] call link answer", JSON.stringify({ action, callId, ...outcome }));
    }
    if (!isPanelAction(action)) return;
    if (sharesScreen) {
      await abortableDelay(ROOM_SETTLE_MS);
      const source = readScreenSourceParam(link);
      await (source === "first-screen" || source === "first"
        ? pickDefaultScreenSource()
        : desktopSetScreenSource(source));
    }
    // Sent once, when the panel can act on it: a second toggle would undo the first.
    const isInCall = () =>
      app.slice(calls).get().activeCallId === callId && app.slice(callView).get().callControls.joined;
    if ((await waitFor(isInCall)) && login.isCurrent()) tellPanel({ action, sessionType: "call", sessionId: callId });
  }

  return {
    async followCallAction(request) {
      const { action } = request;
      if (isPanelAction(action)) return tellPanel(request);
      const callId = trimmedText(request.sessionId) || trimmedText(request.callId);
      if (!callId) return;
      if (request.sessionType === "conference") return followConferenceAction(action, callId);
      if (action === "hangup") return app.do.calls.leaveCall(callId);
      if (action === "answer-audio" || action === "answer-video") {
        return void (await app.do.calls.answerCall(callId, action === "answer-video"));
      }
      void desktopFocusWindow();
      if (action === "return-to-call") showHeldCall(callId);
      else await showInCallsSection(callId);
    },

    async openCallLink(callId, link) {
      // The link may be what started the application.
      if (!(await waitFor(() => isAdmitted(app)))) return;
      await showInCallsSection(callId);
      await runLinkAction(callId, link);
    },
  };
}

function tellPanel(detail: HostCallRequest): void {
  window.dispatchEvent(new CustomEvent(DESKTOP_CALL_ACTION_EVENT, { detail }));
}

async function waitFor(holds: () => boolean): Promise<boolean> {
  for (let waited = 0; !holds() && waited < LONGEST_WAIT_MS; waited += LOOK_EVERY_MS) {
    await abortableDelay(LOOK_EVERY_MS);
  }
  return holds();
}
