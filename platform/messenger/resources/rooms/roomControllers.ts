/*
 * Serves the tablets that steer a meeting room. A tablet trades a pairing code for a credential,
 * waits until the room's computer confirms it, and can then follow the room, ask to join a meeting
 * and send commands. Except for leaving, an action does not change the meeting here: it is queued
 * in room.commands, which the computer receives, carries out and later acknowledges.
 */
import { randomUUID } from "node:crypto";
import {
  isRoomParticipantAdmitted,
  type RoomCommand,
  type RoomCommandAction,
  type RoomController,
  type RoomControllerState,
} from "../../../../shared/rooms/roomRecords.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { PublicRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import { followRoom } from "./followRoom.ts";
import { announceRoom, askToJoin, dismissRoom, expectPart } from "./roomCourse.ts";
import { digestOf, matchesCode, newCredential, roomRefusal, storedRooms, type StoredRoom } from "./storedRoom.ts";

/** What each action takes from the tablet. */
const FIELDS_OF_ACTION: Record<RoomCommandAction, (keyof RoomCommand["payload"])[]> = {
  accept: ["microphone_enabled", "camera_enabled"],
  media: ["microphone_enabled", "camera_enabled"],
  camera: ["camera_id"],
  volume: ["volume"],
  layout: ["layout"],
  retry: [],
};

/** What a tablet asks. The room's computer carries it out, and only after somebody let the tablet in there. */
export function roomControllers(messenger: Messenger): void {
  // The tablet is found by the digest of its credential, under which pairing stored it. It names
  // no room itself: the room follows from the credential.
  function seatOf({ accessToken }: PublicRequest): { room: StoredRoom; controller: RoomController } {
    const digest = digestOf(accessToken);
    for (const room of storedRooms(messenger).values()) {
      const controller = room.controllers.get(digest);
      if (controller) return { room, controller };
    }
    throw roomRefusal("forbidden");
  }

  function confirmedSeatOf(request: PublicRequest) {
    const seat = seatOf(request);
    // Pairing alone gives no power over the room; "confirmed" is set by the room's computer
    // through its controllers route.
    if (!seat.controller.confirmed) throw roomRefusal("forbidden");
    return seat;
  }

  messenger.publicRoute("POST /v1/room-controllers/pair", ({ body }) => {
    const computer = storedRooms(messenger)
      .values()
      .map((room) => room.computer)
      .find((each) => matchesCode(each?.pairingCode, body.text("code")));
    const name = body.text("name").trim().slice(0, 120);
    // The name is checked before the code is used up, so a tablet that sends an empty name can try
    // again with the same code.
    if (!computer?.room || !name) throw roomRefusal("forbidden");
    // A code pairs one tablet; the next one needs a new code from the computer.
    computer.pairingCode = undefined;
    const { credential, digest } = newCredential();
    computer.room.controllers.set(digest, { id: randomUUID(), name, confirmed: false });
    return { credential };
  });

  // Uses seatOf() and not confirmedSeatOf(), since a tablet asks this precisely while it waits to
  // be confirmed.
  messenger.publicRoute("GET /v1/room-controllers/pairing-status", (request) => ({
    confirmed: seatOf(request).controller.confirmed,
  }));

  messenger.publicRoute("GET /v1/room-controllers/events", (request) => {
    const { room, controller } = confirmedSeatOf(request);
    // Checked again at every change of the room, with room.controllers read afresh, because
    // withdrawing the computer replaces the whole map. Once the tablet is gone from it, the null
    // ends the stream.
    const isPaired = () => room.controllers.values().some(({ id }) => id === controller.id);
    return followRoom(messenger, room, () => (isPaired() ? controllerState(room) : null));
  });

  messenger.publicRoute("POST /v1/room-controllers/request", (request) => {
    askToJoin(messenger, confirmedSeatOf(request).room, request.body.text("target"));
  });

  messenger.publicRoute("POST /v1/room-controllers/mutations", (request) => {
    const { room, controller } = confirmedSeatOf(request);
    const { body } = request;
    const action = body.text("action");
    // Only the generation has to match, so a tablet that last saw revision 2 can still leave at
    // revision 6, but a late request cannot end a newer visit.
    if (action === "leave") {
      // To leave is always possible, however old the tablet's picture of the meeting is.
      if (room.part?.generation === body.number("generation")) dismissRoom(messenger, room);
      return;
    }
    const part = expectPart(room, { generation: body.number("generation"), revision: body.number("revision") });
    // An invitation is the only thing that can be accepted; everything else needs a room that is
    // already admitted.
    const isPossible = action === "accept" ? part.state === "invited" : isRoomParticipantAdmitted(part);
    if (!isCommandAction(action) || !isPossible) throw roomRefusal("room_conflict");
    // The number keeps growing even when a new visit empties the queue. The computer acknowledges
    // commands up to an id, so starting again from 1 would let an old acknowledgement swallow new
    // commands.
    room.lastCommandId += 1;
    room.commands.push({
      id: room.lastCommandId,
      controller_id: controller.id,
      session_id: part.session_id,
      generation: part.generation,
      action,
      payload: { revision: part.revision, ...chosenFields(body, action) },
    });
    // The part and its revision stay as they are; this only makes the waiting command reach the
    // computer and the tablets.
    announceRoom(messenger, room);
  });
}

function isCommandAction(action: string): action is RoomCommandAction {
  // Own keys only, so that an inherited name such as "toString" does not pass for an action.
  return Object.hasOwn(FIELDS_OF_ACTION, action);
}

function chosenFields({ fields }: RequestBody, action: RoomCommandAction): Partial<RoomCommand["payload"]> {
  // Copies just the fields that belong to the action: "volume" carries volume alone even if the
  // tablet sent a layout too, and "retry" carries nothing.
  return Object.fromEntries(FIELDS_OF_ACTION[action].map((name) => [name, fields[name]]));
}

/**
 * The waiting commands are included, so a tablet can see which ones the computer has not
 * acknowledged yet.
 */
function controllerState({ name, part, commands, equipment }: StoredRoom): RoomControllerState {
  return { name, participant: part ?? null, commands, equipment };
}
