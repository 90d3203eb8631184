/*
 * Lets the managers of a space list, add, rename, remove, enroll and switch its meeting rooms.
 * Routes for a single room go through action, which finds the room, checks the caller and hands
 * over the room with the body. Rooms and computers live in the maps of storedRoom.ts, and an
 * enrolled pair points at each other. Whatever parts a room from its computer goes through
 * withdrawComputer.
 */
import { randomUUID } from "node:crypto";
import type { SpaceRoom } from "../../../../client/records/meetingRoom.ts";
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import { callerSpace, requireSpaceManager } from "../spaces/spaceRules.ts";
import { announceRoom, dismissRoom } from "./roomCourse.ts";
import { withdrawComputer } from "./roomDevices.ts";
import {
  availabilityOf,
  matchesCode,
  newRoom,
  roomComputers,
  roomRefusal,
  storedRooms,
  type StoredRoom,
} from "./storedRoom.ts";

/** How long an administrator's approval lets somebody work on the equipment. */
const APPROVAL_MS = 30 * 60_000;

/** The meeting rooms of a space, for its administrators. */
export function spaceRooms(messenger: Messenger): void {
  const rooms = storedRooms(messenger);

  function managedSpaceId(request: SignedRequest): string {
    const space = callerSpace(messenger.organisation, request);
    requireSpaceManager(space, request.user.id);
    return space.id;
  }

  function action(pattern: string, act: (room: StoredRoom, body: RequestBody) => void): void {
    // "POST /enroll" becomes POST on /v1/spaces/:id/rooms/:room/enroll, while a bare "PATCH"
    // leaves rest empty and addresses the room itself.
    const [method, rest = ""] = pattern.split(" ");
    messenger.route(`${method} /v1/spaces/:id/rooms/:room${rest}`, (request) => {
      const room = rooms.get(request.param("room"));
      // The right side runs even when no room was found, so a caller who is no manager is refused
      // before learning whether it exists. A room of another space looks like an unknown one.
      if (room?.spaceId !== managedSpaceId(request)) {
        throw new Refusal(404, "room_not_found", "Переговорная не найдена.");
      }
      act(room, request.body);
    });
  }

  messenger.route("GET /v1/spaces/:id/rooms", (request): { rooms: SpaceRoom[]; enabled: boolean } => {
    const spaceId = managedSpaceId(request);
    const own = [...rooms.values()].filter((room) => room.spaceId === spaceId);
    return { rooms: own.map(spaceRoom), enabled: messenger.settings.meetingRooms };
  });

  messenger.route("POST /v1/spaces/:id/rooms", (request) => {
    const spaceId = managedSpaceId(request);
    requireOpenRegistration(messenger);
    const room = newRoom({ id: randomUUID(), spaceId, name: nameOf(request.body) });
    rooms.set(room.id, room);
    return { room: spaceRoom(room) };
  });

  action("PATCH", (room, body) => {
    room.name = nameOf(body);
    // The part carries its own copy of the name, which the meeting would otherwise go on showing.
    if (room.part) room.part.name = room.name;
    announceRoom(messenger, room);
  });

  action("DELETE", (room) => {
    withdrawComputer(messenger, room);
    rooms.delete(room.id);
  });

  action("POST /enroll", (room, body) => {
    requireOpenRegistration(messenger);
    const computer = roomComputers(messenger)
      .values()
      .find((each) => !each.room && !each.revoked && matchesCode(each.enrollmentCode, body.text("code")));
    if (!computer) throw roomRefusal("invalid_code");
    // Must come before the new links are set, while the room still points at its former computer.
    withdrawComputer(messenger, room);
    computer.room = room;
    room.computer = computer;
  });

  action("POST /authorize-configuration", ({ computer }, body) => {
    const grant = computer?.grants.values().find(({ code }) => matchesCode(code, body.text("code")));
    if (!grant) throw roomRefusal("invalid_code");
    // Counts from now, so entering the code again while it is valid renews the half hour.
    grant.approvedUntil = Date.now() + APPROVAL_MS;
  });

  action("POST /enable", (room) => {
    requireOpenRegistration(messenger);
    room.enabled = true;
  });

  action("POST /disable", (room) => {
    room.enabled = false;
    dismissRoom(messenger, room);
  });

  action("POST /unenroll", (room) => withdrawComputer(messenger, room));
}

function spaceRoom(room: StoredRoom): SpaceRoom {
  const { id, name, enabled, computer } = room;
  const device = computer && { device_id: computer.id, health_code: computer.healthCode };
  return { id, name, enabled, availability: availabilityOf(room), ...device };
}

function nameOf(body: RequestBody): string {
  // Trimmed first, so blanks alone are refused; 120 characters pass and 121 do not.
  const name = body.text("name").trim();
  if (name && name.length <= 120) return name;
  throw new Refusal(400, "invalid_name", "Назовите переговорную. В названии может быть до 120 знаков.");
}

function requireOpenRegistration({ settings }: Messenger): void {
  if (!settings.meetingRooms) throw roomRefusal("room_mode_disabled");
}
