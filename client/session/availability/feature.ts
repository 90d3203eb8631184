import { payloadOf } from "../../frame/realtime/payloads.ts";
import type { RealtimeEvent } from "../../records/realtimeEvent.ts";
import { soundStatus } from "../../records/soundRecords.ts";
import type { Feature } from "../../runtime/runtime.ts";
import { lazyDialog } from "../../frame/layout/lazyDialog.tsx";
import { currentSession } from "../sessionState.ts";
import { createAvailabilityHandlers, statusDialogFocusEffect } from "./availabilityHandlers.ts";
import { ownStatus } from "./ownStatus.ts";
import { applyOwnCallActivityEvent, applyOwnStatusEvent, ownStatusEffect } from "./ownStatusReading.ts";
import { peerStatusEffect, peerWatch } from "./peers/peerStatuses.ts";
import type { CallActivityEvent, PresenceEvent, StatusEvent } from "./statusEvents.ts";

const statusDialog = lazyDialog({
  slice: ownStatus,
  isOpen: (own) => own.statusDialogOpen,
  load: async () => (await import("./editor/UserStatusDialog.tsx")).UserStatusDialog,
  close: (app) => app.do.availability.closeStatusEditor(),
});

export const availabilityFeature: Feature = {
  handlers: { availability: createAvailabilityHandlers },
  effects: [ownStatusEffect, statusDialogFocusEffect, peerStatusEffect],
  dialogs: [statusDialog],
  events: {
    "user.status.updated"(app, frame, session) {
      const event = soundStatus(userEvent<StatusEvent>(frame));
      if (event.user_id === session.user.id) applyOwnStatusEvent(app, event, session.accessToken);
      else app.resource(peerWatch).store.applyPeerStatusEvent(event);
    },
    "user.presence.updated"(app, frame) {
      app.resource(peerWatch).store.applyPeerPresenceEvent(userEvent<PresenceEvent>(frame));
    },
    "user.call_activity.updated"(app, frame, session) {
      if (session.accessToken !== currentSession(app)?.accessToken) return;
      const event = userEvent<CallActivityEvent>(frame);
      if (event.user_id === session.user.id) applyOwnCallActivityEvent(app, event, session.accessToken);
      else app.resource(peerWatch).store.applyPeerCallActivityEvent(event);
    },
    "user.status.visibility_revoked"(app, frame) {
      app.resource(peerWatch).store.revokePeerStatusVisibility(userEvent(frame).user_id);
    },
  },
};

function userEvent<Payload extends { user_id: string }>(frame: RealtimeEvent): Payload {
  return { ...payloadOf<Payload>(frame, "user_id"), replayed: frame.replayed };
}
