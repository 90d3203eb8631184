import type { InvitationResolution } from "../../../../client/records/call.ts";
import { sessionsOf } from "../../accounts/sessions.ts";
import { displayName } from "../../accounts/users.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";
import { PORTRAITS } from "../../sample/playedPeople.ts";
import { runningSessions } from "../conferences/storedConference.ts";
import { playedRoomsIn } from "../rooms/storedRoom.ts";
import { callRecord, COMPACT_WINDOW_SUFFIX } from "./callRecord.ts";
import {
  type CallDevice,
  type Endpoint,
  identityOf,
  isLive,
  joinedEndpoint,
  joinedEndpoints,
  liveCalls,
  type MediaRoom,
  type Participant,
  roomOf,
  type StoredCall,
} from "./storedCall.ts";

type CallEventType = "call.created" | "call.invite" | "call.updated" | "call.participant.updated";

/** Time for a client to hear that its call is over and go by itself: being put out looks like a lost connection. */
const EVICTION_DELAY_MS = 3000;

/** Tells every device of every participant, each in its own words, and whatever else follows a call. */
export function announceCall(
  messenger: Messenger,
  call: StoredCall,
  typeFor: (device: CallDevice) => CallEventType = () => "call.updated",
): void {
  for (const { user } of call.participants.values()) {
    for (const session of sessionsOf(messenger, user.id)) {
      const type = isLive(call) ? typeFor(session) : "call.ended";
      const event = { type, payload: callRecord(messenger, call, session) };
      messenger.realtime.publishToSession(user.id, session.id, event);
    }
    followCallActivity(messenger, user);
  }
  castPlayedParts(messenger, call);
  messenger.changed();
}

/** Stops the ringing on all of the invited person's devices. */
export function announceResolution(messenger: Messenger, call: StoredCall, participant: Participant): void {
  const payload: InvitationResolution = {
    call_id: call.id,
    recipient_user_id: participant.user.id,
    invitation_generation: participant.generation,
    reason: participant.state === "joined" ? "answered" : participant.state,
  };
  messenger.realtime.publish(participant.user.id, { type: "call.invite.resolved", payload });
}

/** A device that is no longer in a call must not go on hearing it. */
export function evictSoon(messenger: Messenger, room: MediaRoom, endpoint: Endpoint): void {
  const { media, closing } = messenger;
  const identity = identityOf(endpoint);
  if (endpoint.played) return;
  setTimeout(() => {
    if (closing.aborted || joinedEndpoint(room, endpoint)) return;
    const removals = [identity, identity + COMPACT_WINDOW_SUFFIX].map((each) => media.remove(roomOf(room), each));
    Promise.all(removals).catch((error: unknown) => {
      if (!closing.aborted) console.warn(`The media server did not put ${identity} out of its room`, error);
    });
  }, EVICTION_DELAY_MS).unref();
}

/** Others see at a name whether its owner is in a call or a conference. */
export function followCallActivity(messenger: Messenger, user: User): void {
  const rooms = [...liveCalls(messenger), ...runningSessions(messenger)];
  const onCall = rooms.some((room) => joinedEndpoints(room).some((endpoint) => endpoint.user === user));
  if (onCall === (user.callActivity?.onCall ?? false)) return;
  // Revision 1 is what made-up people have before their first call.
  user.callActivity = { onCall, revision: (user.callActivity?.revision ?? 1) + 1 };
  messenger.happenings.emit("callActivityChanged", user);
}

/** Has the media server play those who have no page. */
export function castPlayedParts(messenger: Messenger, room: MediaRoom): void {
  const parts = joinedEndpoints(room).flatMap((endpoint) => {
    const { user, played, microphoneMuted, videoEnabled } = endpoint;
    if (!played) return [];
    const shown = { microphone: !microphoneMuted, camera: videoEnabled, screen: played.sharesScreen };
    const portrait = PORTRAITS.get(user.id) ?? "portrait.ivf";
    return { identity: identityOf(endpoint), name: displayName(user), portrait, ...shown };
  });
  const rooms = playedRoomsIn(messenger, room.id).map(({ livekit_identity: identity, name, camera_enabled }) => {
    const shown = { microphone: false, camera: camera_enabled === true, screen: false };
    return { identity, name, portrait: "meeting-room.ivf", ...shown };
  });
  messenger.media.play(roomOf(room), [...parts, ...rooms]);
}
