// How a meeting room comes into a meeting and out of it. Who may do what is the routes' business.
import { setTimeout as sleep } from "node:timers/promises";
import { isRoomParticipantAdmitted, type RoomParticipant } from "../../../../shared/rooms/roomRecords.ts";
import type { Messenger } from "../../messenger.ts";
import { timeText } from "../../timeText.ts";
import { roomOf } from "../calls/storedCall.ts";
import { endWhenEmpty } from "../conferences/conferenceCourse.ts";
import { announceConference } from "../conferences/conferenceNews.ts";
import {
  type ConferenceSession,
  findSession,
  runningSession,
  type SessionRoom,
  storedConferences,
} from "../conferences/storedConference.ts";
import { isTakingPart, roomRefusal, type StoredRoom } from "./storedRoom.ts";

/** Time for a computer to hear that it is out: being put out looks to it like a lost connection. */
const FAREWELL_MS = 1500;

/** The room has to agree to an invitation, and the meeting's manager to a request. */
export function bringRoom(
  messenger: Messenger,
  room: StoredRoom,
  session: ConferenceSession,
  state: "invited" | "requested",
): void {
  if (isTakingPart(room) || !room.enabled) throw roomRefusal("room_conflict");
  room.generation += 1;
  const part: SessionRoom = {
    session_id: session.id,
    room_id: room.id,
    name: room.name,
    generation: room.generation,
    revision: 1,
    acknowledged_revision: 0,
    state,
    error_code: room.computer?.healthCode,
    livekit_identity: `velmo-room:${room.id}:${room.generation}`,
    microphone_enabled: false,
    camera_enabled: false,
    observed_microphone: false,
    observed_camera: false,
  };
  room.part = part;
  room.commands = [];
  session.rooms = [...(session.rooms ?? []), part];
  announceRoom(messenger, room);
}

/** By a link or an id, as somebody typed it in the room. */
export function askToJoin(messenger: Messenger, room: StoredRoom, target: string): void {
  const words = target.split(/[^\w-]+/).filter(Boolean);
  const conference = storedConferences(messenger)
    .values()
    .find(({ id, joinLinkToken }) => words.includes(id) || words.includes(joinLinkToken));
  const session = conference?.spaceId === room.spaceId && runningSession(conference);
  if (!session) throw roomRefusal("forbidden");
  bringRoom(messenger, room, session, "requested");
}

/** The part that a request was made for, if nothing has changed since. */
export function expectPart(room: StoredRoom, seen: Pick<RoomParticipant, "generation" | "revision">): SessionRoom {
  const { part } = room;
  const isCurrent = part?.generation === seen.generation && part.revision === seen.revision;
  if (!part || !isCurrent || !isTakingPart(room)) throw roomRefusal("room_conflict");
  return part;
}

/** A change by the room's own computer is known to it at once. */
export function changePart(
  messenger: Messenger,
  room: StoredRoom,
  change: Partial<SessionRoom>,
  byComputer = false,
): void {
  const { part } = room;
  if (!part) return;
  Object.assign(part, change);
  part.revision += 1;
  if (byComputer) part.acknowledged_revision = part.revision;
  if (change.state === "joined") part.joined_at = timeText(Date.now());
  announceRoom(messenger, room);
}

/** Sends the room out of its meeting. */
export function dismissRoom(messenger: Messenger, room: StoredRoom): void {
  const { part } = room;
  if (!part || !isTakingPart(room) || part.state === "stopping") return;
  if (!isRoomParticipantAdmitted(part)) return finishPart(messenger, room);
  changePart(messenger, room, { state: "stopping", microphone_enabled: false, camera_enabled: false });
  void sleep(FAREWELL_MS, undefined, { ref: false }).then(() => {
    if (!messenger.closing.aborted && room.part === part) finishPart(messenger, room);
  });
}

export function finishPart(messenger: Messenger, room: StoredRoom): void {
  const { part } = room;
  if (!part || !isTakingPart(room)) return;
  const found = findSession(messenger, part.session_id);
  room.commands = [];
  changePart(messenger, room, { state: "stopped", observed_microphone: false, observed_camera: false }, true);
  if (!found || !part.joined_at) return;
  messenger.media.remove(roomOf(found.session), part.livekit_identity).catch((error: unknown) => {
    if (!messenger.closing.aborted) console.warn(`The media server did not put ${part.name} out of its room`, error);
  });
  endWhenEmpty(messenger, found.conference, found.session);
}

/** Tells its computer and tablets, and everybody in the meeting. */
export function announceRoom(messenger: Messenger, room: StoredRoom): void {
  messenger.happenings.emit("roomChanged", room);
  const found = room.part && findSession(messenger, room.part.session_id);
  if (found) announceConference(messenger, found.conference);
  else messenger.changed();
}
