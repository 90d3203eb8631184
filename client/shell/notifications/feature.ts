import { isDesktop } from "../../core/desktop/bridge.ts";
import type { Message } from "../../records/message.ts";
import type { Feature } from "../../runtime/runtime.ts";
import { isSignedIn } from "../../session/sessionState.ts";
import { onDemand } from "../../frame/onDemand.ts";
import { payloadOf } from "../../frame/realtime/payloads.ts";
import { notifyIncomingMessage } from "./messageAlerts.ts";
import { withdrawReadComments, withdrawReadNotices } from "./readNotices.ts";
import { closeSystemNotification } from "./systemNotification.ts";
import { isRinging, trayState, unreadSigns } from "./unreadSigns.ts";

export const notificationsFeature: Feature = {
  hears: {
    messageArrived(app, { event, message }) {
      notifyIncomingMessage(app, message, event);
    },
  },
  events: {
    "conversation.read_updated": withdrawReadComments,
    /** What was taken back would stay readable among the system's notifications. */
    "message.updated"(_, event) {
      const { id, deleted_for_all } = payloadOf<Message>(event, "id");
      if (!deleted_for_all) return;
      for (const kind of ["message", "comment"]) closeSystemNotification(`${kind}:${id}`);
    },
  },
  effects: [
    unreadSigns,
    trayState,
    withdrawReadNotices,
    {
      id: "firstGesture",
      inputs: (app) => [isSignedIn(app)],
      run: (app) => (isSignedIn(app) ? askAtFirstGesture() : undefined),
    },
  ],
};

export const callAlertsFeature = onDemand("callAlerts", {
  wakesOn: [
    ...["invited", "updated", "cancelled"].map((news) => `conference.planned.${news}`),
    // By the time that somebody rings, the server may have a new release, without this code.
    "message.created",
  ],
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
