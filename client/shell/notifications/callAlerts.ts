import { callSigns } from "../../calls/state/callState.ts";
import { callTitleWithKind } from "../../calls/state/callTexts.ts";
import { ownInvitationGeneration } from "../../calls/state/ringingRules.ts";
import { isDesktop } from "../../core/desktop/bridge.ts";
import { desktopCloseNotification } from "../../core/desktop/notifications.ts";
import { callDeepLink } from "../../core/links/appLinks.ts";
import { layout } from "../../frame/layout/layoutState.ts";
import type { AppRuntime, Effect } from "../../runtime/runtime.ts";
import { currentUserId } from "../../session/login.ts";
import { showSystemNotification } from "./systemNotification.ts";

/** Stands for as long as the invitation rings; in a browser, only while the page is out of sight. */
export const incomingCallNotice: Effect = {
  id: "incomingCallNotice",
  inputs(app) {
    const call = callToAnnounce(app);
    return [call?.id, ownInvitationGeneration(call, currentUserId(app))];
  },
  run(app) {
    const call = callToAnnounce(app);
    if (!call) return;
    const tag = `call:${call.id}`;
    const shown = showSystemNotification({
      title: "Входящий звонок",
      body: callTitleWithKind(call, currentUserId(app)),
      tag,
      url: callDeepLink(call.id),
      action: { callId: call.id },
      // The ringtone is its sound.
      silent: true,
      urgency: "critical",
      onClick: () => void app.do.calls.openCall(call.id),
    });
    return () => {
      shown?.close();
      void desktopCloseNotification(tag);
    };
  },
};

function callToAnnounce(app: AppRuntime) {
  const { incomingCall } = app.slice(callSigns).get();
  return incomingCall && (isDesktop() || app.slice(layout).get().isBackground) ? incomingCall : undefined;
}
