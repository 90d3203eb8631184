import { isEndedCallStatus } from "../../../records/call.ts";
import { type StageParticipant, listCallEndpoints } from "../participants/callEndpoints.ts";
import type { CallRoomInput } from "./CallRoomHandle.ts";
import { callUsesMediaRoom, isConferenceRoom } from "./joinRules.ts";

/** What follows from the inputs alone. A value that says the same as before is the same object as before. */
export interface CallFacts {
  conference: boolean;
  ended: boolean;
  usesMediaRoom: boolean;
  selfParticipant: StageParticipant | null;
  remoteParticipants: readonly StageParticipant[];
  /** Whose cameras the view shows; nobody's while it wants no video. */
  cameraDemand: readonly string[];
}

export function callFactsOf(input: CallRoomInput, previous?: CallFacts): CallFacts {
  const { call, currentUserId, currentDeviceId } = input;
  const endpoints = listCallEndpoints(call);
  const own =
    endpoints.find(({ user_id, device_id }) => user_id === currentUserId && device_id === currentDeviceId) ??
    endpoints.find(({ is_current_device }) => is_current_device) ??
    null;
  const remote = endpoints.filter(
    ({ livekit_identity, state }) =>
      livekit_identity !== own?.livekit_identity && state !== "left" && state !== "declined" && state !== "missed",
  );
  const demand = input.videoSubscriptionsEnabled === false ? [] : (input.visibleVideoIdentities ?? []);
  return {
    conference: isConferenceRoom(call),
    ended: isEndedCallStatus(call),
    usesMediaRoom: callUsesMediaRoom(call),
    selfParticipant: keepIfEqual(own, previous?.selfParticipant),
    remoteParticipants: keepIfEqual(remote, previous?.remoteParticipants),
    cameraDemand: keepIfEqual(demand, previous?.cameraDemand),
  };
}

export function keepIfEqual<Value>(next: Value, held: Value | undefined): Value {
  return held !== undefined && JSON.stringify(held) === JSON.stringify(next) ? held : next;
}
