import { sessionsOf } from "../../accounts/sessions.ts";
import type { Messenger } from "../../messenger.ts";
import { endCall, leaveCall, stopRinging } from "./callCourse.ts";
import {
  type Endpoint,
  isLive,
  joinedEndpoint,
  joinedEndpoints,
  liveCalls,
  participantsIn,
  type StoredCall,
} from "./storedCall.ts";

const ROUND_MS = 250;

/** Ends what nobody ends: invitations that ring on, and the part of devices that are gone. */
export function callWatch(messenger: Messenger): void {
  const { settings, happenings, closing } = messenger;
  let nextRound: NodeJS.Timeout | undefined;

  function inspect(call: StoredCall): void {
    for (const endpoint of joinedEndpoints(call)) {
      if (isLive(call) && isGone(messenger, endpoint)) leaveCall(messenger, call, endpoint);
    }
    for (const participant of participantsIn(call, "ringing")) {
      const hasRungOut = Date.now() - participant.invitedAt > settings.ringSeconds * 1000;
      if (isLive(call) && hasRungOut) stopRinging(messenger, call, participant, "missed");
    }
  }

  function makeRound(): void {
    clearTimeout(nextRound);
    if (closing.aborted) return;
    liveCalls(messenger).forEach(inspect);
    if (liveCalls(messenger).length > 0) planRound();
  }

  function planRound(): void {
    clearTimeout(nextRound);
    nextRound = setTimeout(makeRound, ROUND_MS).unref();
  }

  // The rooms of the last run are gone.
  for (const call of liveCalls(messenger)) endCall(messenger, call, call.status === "active" ? "ended" : "missed");
  happenings.on("rung", planRound).on("sessionEnded", makeRound);
  happenings.on("deviceEnters", (device) => {
    for (const call of liveCalls(messenger)) {
      const endpoint = joinedEndpoint(call, device);
      if (endpoint) leaveCall(messenger, call, endpoint);
    }
  });
}

/** Whether a device has stayed silent for too long to be still in its room. */
export function isGone(messenger: Messenger, endpoint: Endpoint): boolean {
  const { user, deviceId, played } = endpoint;
  if (played) return false;
  const sessions = sessionsOf(messenger, user.id).filter((session) => session.deviceId === deviceId);
  if (sessions.some(({ id }) => messenger.realtime.hasSocket(user.id, id))) endpoint.seenAt = Date.now();
  const lastSign = Math.max(endpoint.seenAt, user.devices.get(deviceId)?.lastOnlineAt ?? 0);
  return sessions.length === 0 || Date.now() - lastSign > messenger.settings.vanishSeconds * 1000;
}
