/*
 * Lets a meeting's manager see the rooms of its space, invite one, and mute, stop, approve or
 * remove one that is already involved. Each request first passes managedSession(), which finds the
 * running meeting and checks the right; the change itself is made by the functions of roomCourse,
 * which also announce it. Apart from an invitation, every action must quote the generation and
 * revision that the manager saw.
 */
import type { MeetingRoom, RoomAction } from "../../../../client/records/meetingRoom.ts";
import { isRoomParticipantAdmitted } from "../../../../shared/rooms/roomRecords.ts";
import { requireRight } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import { canManageConference, canManageRooms } from "../conferences/conferenceRights.ts";
import { belongsTo, findSession } from "../conferences/storedConference.ts";
import { bringRoom, changePart, dismissRoom, expectPart } from "./roomCourse.ts";
import { availabilityOf, roomRefusal, storedRooms, type StoredRoom } from "./storedRoom.ts";

/** The meeting rooms in a running meeting, for whoever manages it. */
export function conferenceRooms(messenger: Messenger): void {
  function managedSession({ user, param }: SignedRequest) {
    const found = findSession(messenger, param("id"));
    const isKnown =
      found && (belongsTo(messenger, found.conference, user) || canManageConference(messenger, found.conference, user));
    // A stranger and a meeting that has ended get the same 404; whoever knows the meeting but may
    // not manage rooms is stopped by the next check.
    if (!isKnown || found.session.endedAt !== undefined) {
      throw new Refusal(404, "conference_session_not_found", "Встреча не найдена.");
    }
    requireRight(canManageRooms(messenger, found.conference, user));
    // Only rooms of the meeting's own space can be seen or invited.
    const rooms = [...storedRooms(messenger).values()].filter(({ spaceId }) => spaceId === found.conference.spaceId);
    return { ...found, rooms };
  }

  messenger.route("GET /v1/conference-sessions/:id/rooms", (request) => {
    const { rooms, session } = managedSession(request);
    return {
      rooms: rooms.map((room): MeetingRoom => ({ id: room.id, name: room.name, availability: availabilityOf(room) })),
      room_participants: session.rooms ?? [],
      enabled: messenger.settings.meetingRooms,
    };
  });

  messenger.route("POST /v1/conference-sessions/:id/rooms", (request) => {
    const { body } = request;
    const { rooms, session } = managedSession(request);
    const room = rooms.find(({ id }) => id === body.text("room_id"));
    if (!room) throw new Refusal(404, "room_not_found", "Переговорная не найдена.");
    if (body.text("action") === "invite") {
      // The setting stops new invitations only: a room that is already in can still be muted or
      // removed after it is switched off.
      if (!messenger.settings.meetingRooms || availabilityOf(room) !== "available") throw roomRefusal("room_conflict");
      return bringRoom(messenger, room, session, "invited");
    }
    // Guards against acting on an old picture: if the manager saw revision 4 and the room has
    // since gone to 5, the action is refused and nothing changes.
    const part = expectPart(room, { generation: body.number("generation"), revision: body.number("revision") });
    // The room may be taking part in another meeting of the same space, which this meeting's
    // manager does not control from here.
    if (part.session_id !== session.id) throw roomRefusal("room_conflict");
    act(room, body.text("action"));
  });

  function act(room: StoredRoom, action: string): void {
    const isIn = isRoomParticipantAdmitted(room.part);
    const change = CHANGES[action];
    // Removing needs no admission, so it also withdraws an invitation or turns down a request.
    if (action === "remove") dismissRoom(messenger, room);
    // What a manager allows, somebody in the room still has to accept.
    else if (action === "approve" && room.part?.state === "requested")
      changePart(messenger, room, { state: "invited" });
    else if (change && isIn) changePart(messenger, room, change);
    else throw roomRefusal("room_conflict");
  }
}

/**
 * A manager can only switch a source off, never on. Muting at revision 4 makes it 5, while the
 * acknowledged revision stays behind until the room's computer reports that it has caught up.
 */
const CHANGES: { [Action in RoomAction | string]?: { microphone_enabled: false } | { camera_enabled: false } } = {
  mute: { microphone_enabled: false },
  stop_video: { camera_enabled: false },
};
