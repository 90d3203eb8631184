// How a call goes from its first ring to its end. Who may do what is the routes' business.
import { randomUUID } from "node:crypto";
import type { CallKind, CallStatus } from "../../../../client/records/call.ts";
import type { Caller } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";
import { announceCall, announceResolution, evictSoon } from "./callNews.ts";
import {
  type Endpoint,
  identityOf,
  joinedEndpoint,
  joinedEndpoints,
  type Participant,
  participantsIn,
  type StoredCall,
  storedCalls,
} from "./storedCall.ts";

interface NewCall {
  conversationId: string;
  kind: CallKind;
  callee: User;
}

/**
 * The caller counts as joined from the start, though the call itself is "ringing" until somebody
 * answers. The call is stored, the caller connected and the callee rung before anything is
 * announced, so the first snapshot already shows them both.
 */
export function placeCall(messenger: Messenger, caller: Caller, { conversationId, kind, callee }: NewCall): StoredCall {
  const { user, deviceId } = caller;
  const now = Date.now();
  const call: StoredCall = {
    id: randomUUID(),
    isInbound: user.isGuest,
    conversationId,
    kind,
    status: "ringing",
    createdBy: { user, deviceId },
    createdAt: now,
    participants: new Map([[user.id, { user, state: "joined", generation: 1, invitedAt: now, joinedAt: now }]]),
    endpoints: new Map(),
  };
  storedCalls(messenger).set(call.id, call);
  connect(messenger, call, caller, kind === "video");
  ring(call, callee);
  announceCall(messenger, call, (device) => {
    if (device.user === callee) return "call.invite";
    // "Created" brings the call on screen, which the caller's other devices have not asked for.
    return device.deviceId === deviceId ? "call.created" : "call.updated";
  });
  messenger.happenings.emit("rung", call, callee);
  return call;
}

export function inviteToCall(messenger: Messenger, call: StoredCall, users: User[]): void {
  // Everyone is set ringing before the one announcement, so no invited person gets a snapshot that
  // lacks the others. "rung" follows in a loop of its own, once the call has been announced.
  for (const user of users) ring(call, user);
  announceCall(messenger, call, ({ user }) => (users.includes(user) ? "call.invite" : "call.updated"));
  for (const user of users) messenger.happenings.emit("rung", call, user);
}

/** Answers, comes back, or joins beside the person's other devices. */
export function joinCall(messenger: Messenger, call: StoredCall, caller: Caller, videoEnabled: boolean): void {
  const participant = call.participants.get(caller.user.id);
  // Someone who was never invited is ignored without an error.
  if (!participant) return;
  // Kept from before the change below, because the later steps depend on whether this person was
  // still being rung.
  const { state } = participant;
  if (state !== "joined") Object.assign(participant, { state: "joined", joinedAt: Date.now(), leftAt: undefined });
  if (state === "ringing") {
    call.status = "active";
    // Only the first answer sets the time; a person invited later who answers does not move it.
    call.answeredAt ??= Date.now();
  }
  connect(messenger, call, caller, videoEnabled);
  // The snapshot goes first: from the resolution alone, the device that answered would take itself for a bystander.
  announceCall(messenger, call);
  if (state === "ringing") announceResolution(messenger, call, participant);
}

export function stopRinging(
  messenger: Messenger,
  call: StoredCall,
  participant: Participant,
  outcome: "declined" | "missed",
): void {
  // Set before goOnOrEnd counts, so that this person no longer holds the call open, and "declined"
  // can become the outcome of the whole call.
  participant.state = outcome;
  announceResolution(messenger, call, participant);
  goOnOrEnd(messenger, call);
}

/**
 * Takes out one device. If the person is also in the call on another, they stay joined.
 */
export function leaveCall(messenger: Messenger, call: StoredCall, endpoint: Endpoint): void {
  disconnect(messenger, call, endpoint);
  goOnOrEnd(messenger, call);
}

export function endCall(messenger: Messenger, call: StoredCall, status: CallStatus): void {
  call.status = status;
  call.endedAt = Date.now();
  // `disconnect` does not itself decide whether the call goes on, so emptying the call here cannot
  // end it a second time. Clients get one announcement, after everyone's state is settled.
  for (const endpoint of joinedEndpoints(call)) disconnect(messenger, call, endpoint);
  for (const participant of participantsIn(call, "ringing")) {
    participant.state = "missed";
    announceResolution(messenger, call, participant);
  }
  announceCall(messenger, call);
}

function ring(call: StoredCall, user: User): void {
  // The first ring is generation 1, and ringing the same person again makes it 2. The fresh record
  // drops the earlier state and its times, so someone who declined or left can be rung anew.
  const generation = (call.participants.get(user.id)?.generation ?? 0) + 1;
  call.participants.set(user.id, { user, state: "ringing", generation, invitedAt: Date.now() });
}

/** A device is in one call at a time. */
function connect(messenger: Messenger, call: StoredCall, caller: Caller, videoEnabled: boolean): void {
  const joined = joinedEndpoint(call, caller);
  // A device that is already in this call keeps its endpoint, with its join time and microphone;
  // only the video setting is renewed.
  if (joined) return void (joined.videoEnabled = videoEnabled);
  // Comes before the new endpoint is stored, so a listener that takes the device out of its calls
  // does not find this one among them.
  messenger.happenings.emit("deviceEnters", caller);
  const { user, deviceId, sessionId } = caller;
  // A caller without a session has no page, so its part is played. `shareScreen` in the call
  // controls looks for this mark.
  const played = sessionId ? undefined : { sharesScreen: false };
  const now = Date.now();
  const endpoint = { user, deviceId, joinedAt: now, seenAt: now, videoEnabled, microphoneMuted: false, played };
  call.endpoints.set(identityOf(caller), endpoint);
}

function disconnect(messenger: Messenger, call: StoredCall, endpoint: Endpoint): void {
  // Set ahead of the check below, which must find only the person's other devices. While one of
  // those is in the call, the participant stays joined.
  endpoint.leftAt = Date.now();
  evictSoon(messenger, call, endpoint);
  const participant = call.participants.get(endpoint.user.id);
  if (!participant || joinedEndpoints(call).some(({ user }) => user === endpoint.user)) return;
  participant.state = "left";
  participant.leftAt = endpoint.leftAt;
}

/** A call goes on while someone is in it and has somebody to talk to, or to wait for. */
function goOnOrEnd(messenger: Messenger, call: StoredCall): void {
  const joined = participantsIn(call, "joined").length;
  // A caller and one ringing callee make 1 + 1 = 2, so the call goes on. Once the callee declines,
  // the sum is 1 and the call ends. People who only ring cannot keep it alive without anyone
  // joined.
  if (joined > 0 && joined + participantsIn(call, "ringing").length > 1) return announceCall(messenger, call);
  if (call.status === "active") return endCall(messenger, call, "ended");
  if (joined === 0) return endCall(messenger, call, "cancelled");
  // Reached when the caller still waits but nobody is left to answer. One refusal is enough for
  // "declined", even if others missed the call.
  endCall(messenger, call, participantsIn(call, "declined").length > 0 ? "declined" : "missed");
}
