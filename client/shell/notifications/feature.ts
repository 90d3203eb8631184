import { isDesktop } from "../../core/desktop/bridge.ts";
import type { Feature } from "../../runtime/runtime.ts";
import { isSignedIn } from "../../session/sessionState.ts";
import { onDemand } from "../../frame/onDemand.ts";
import { notifyIncomingMessage } from "./messageAlerts.ts";
import { isRinging, trayState, unreadSigns } from "./unreadSigns.ts";

export const notificationsFeature: Feature = {
  hears: {
    messageArrived(app, { event, message }) {
      notifyIncomingMessage(app, message, event);
    },
  },
  effects: [
    unreadSigns,
    trayState,
    {
      id: "firstGesture",
      inputs: (app) => [isSignedIn(app)],
      run: (app) => (isSignedIn(app) ? askAtFirstGesture() : undefined),
    },
  ],
};

export const callAlertsFeature = onDemand("callAlerts", {
  wakesOn: ["invited", "updated", "cancelled"].map((news) => `conference.planned.${news}`),
  when: (app) => isRinging(app),
  load: async () => (await import("./callAlerts.ts")).callAlerts,
});

/** For leave to show notifications. */
function askAtFirstGesture(): () => void {
  const listening = new AbortController();
  const onGesture = () => {
    listening.abort();
    if (!isDesktop() && globalThis.Notification?.permission === "default") void Notification.requestPermission();
  };
  for (const gesture of ["pointerdown", "keydown"])
    window.addEventListener(gesture, onGesture, { signal: listening.signal, capture: true });
  return () => listening.abort();
}
