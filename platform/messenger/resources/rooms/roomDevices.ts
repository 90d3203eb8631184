/*
 * Serves the computer that stands in a meeting room, from enrolment to retirement. An unknown
 * computer gets a credential and a code, and once it has been given a room the routes made by
 * route() open to it. From then on it reports by heartbeat, receives state and commands by reply
 * or event stream, answers invitations, fetches media tokens and admits tablets. The room object
 * is the shared state: changes to it are announced through roomCourse, which wakes the streams of
 * the computer and its tablets.
 */
import { randomUUID } from "node:crypto";
import {
  isRoomParticipantAdmitted,
  type RoomCommand,
  type RoomEquipment,
  type RoomParticipant,
} from "../../../../shared/rooms/roomRecords.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { PublicRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import { timeText } from "../../timeText.ts";
import { roomOf } from "../calls/storedCall.ts";
import { findSession } from "../conferences/storedConference.ts";
import { followRoom } from "./followRoom.ts";
import { announceRoom, askToJoin, changePart, expectPart, finishPart } from "./roomCourse.ts";
import {
  digestOf,
  isTakingPart,
  newCode,
  newCredential,
  type RoomComputer,
  roomComputers,
  roomRefusal,
  type StoredRoom,
} from "./storedRoom.ts";

/**
 * What the computer is told, in the same shape by heartbeat and by event stream, so that either
 * can bring it up to date.
 */
interface RoomState {
  room: { id: string; name: string };
  participant: RoomParticipant | null;
  commands: RoomCommand[];
}

/**
 * A computer that has been given a room. The routes made by route() get this type and need not
 * check for a missing room.
 */
type Registered = RoomComputer & { room: StoredRoom };

/** A computer gives a request up after five seconds, so what comes later was sent after the room had joined. */
const LATE_MS = 5000;

/** What the computer of a meeting room asks, with the credential that it got when it enrolled. */
export function roomDevices(messenger: Messenger): void {
  const computers = roomComputers(messenger);
  const computerOf = ({ accessToken }: PublicRequest) => computers.get(digestOf(accessToken));

  // Adds a route for enrolled computers only: "POST heartbeat" becomes "POST
  // /v1/room-devices/heartbeat", and a computer without a room is refused before the answer runs.
  function route(pattern: string, answer: (computer: Registered, request: PublicRequest) => unknown): void {
    const [method, name] = pattern.split(" ");
    messenger.publicRoute(`${method} /v1/room-devices/${name}`, (request) => {
      const computer = computerOf(request);
      if (!isRegistered(computer)) throw roomRefusal("forbidden");
      return answer(computer, request);
    });
  }

  messenger.publicRoute("GET /v1/room-devices/capabilities", () => ({ enabled: messenger.settings.meetingRooms }));

  messenger.publicRoute("POST /v1/room-devices/enrollments", () => {
    if (!messenger.settings.meetingRooms) throw roomRefusal("room_mode_disabled");
    const { credential, digest } = newCredential();
    const enrollmentCode = newCode();
    // Clears out computers without a room whose code ran out more than a day ago, so abandoned
    // enrolments do not pile up. Withdrawn computers have no room either and go the same way.
    for (const [key, { room, enrollmentCode: old }] of computers) {
      if (!room && old.expiresAt < Date.now() - 24 * 3_600_000) computers.delete(key);
    }
    // Stored under the digest; the credential itself goes out once, in this reply.
    computers.set(digest, { id: randomUUID(), enrollmentCode, seenAt: 0, healthCode: "ok", grants: new Map() });
    return { credential, code: enrollmentCode.text, expires_at: timeText(enrollmentCode.expiresAt) };
  });

  messenger.publicRoute("GET /v1/room-devices/enrollment-status", (request) => {
    // Not made by route(), because a computer that still waits for its room has to get an answer
    // too.
    const computer = computerOf(request);
    // A withdrawn computer stays marked as revoked until it is cleared out, and an unknown one
    // gets the same answer, so the clearing makes no difference to it.
    if (!computer || computer.revoked) return { state: "revoked" };
    if (computer.room) return { state: "enrolled", room_id: computer.room.id, device_id: computer.id };
    return { state: computer.enrollmentCode.expiresAt > Date.now() ? "pending" : "expired" };
  });

  route("POST heartbeat", (computer, { body }) => {
    computer.seenAt = Date.now();
    computer.healthCode = body.text("health_code") || "ok";
    // Comes before the reply is built, so the computer reads the outcome of its own report, even
    // if that report has just ended its visit.
    followComputer(messenger, computer, body);
    return roomState(computer.room);
  });

  // Compares ids at every change, so the stream ends when the computer is withdrawn or another
  // takes its place. The room is held from the start, since a withdrawn computer no longer points
  // to it.
  route("GET events", ({ id, room }) =>
    followRoom(messenger, room, () => (room.computer?.id === id ? roomState(room) : null)),
  );

  route("POST mutations", ({ room }, { body }) => {
    const action = body.text("action");
    const generation = body.number("generation");
    const sources = {
      microphone_enabled: body.flag("microphone_enabled"),
      camera_enabled: body.flag("camera_enabled"),
    };
    // To leave is always possible, whatever else has changed meanwhile.
    const revision = action === "leave" ? (room.part?.revision ?? 0) : body.number("revision");
    // For "leave" the revision is the room's own and therefore matches; the generation is still
    // checked, so a late "leave" from visit 3 cannot end visit 4.
    const part = expectPart(room, { generation, revision });
    if (part.session_id !== body.text("session_id")) throw roomRefusal("room_conflict");
    // Finishes at once, without the farewell wait of dismissRoom(): the computer itself asked and
    // need not be told.
    if (action === "leave") finishPart(messenger, room);
    else if (action === "accept" && part.state === "invited") {
      // The last argument marks the new revision as acknowledged, because the change comes from
      // the computer itself.
      changePart(messenger, room, { state: "joined", ...sources }, true);
    } else if (action === "media" && isRoomParticipantAdmitted(part)) changePart(messenger, room, sources, true);
    else throw roomRefusal("room_conflict");
    // The part was changed in place, so this already shows the new state and revision.
    return { participant: part };
  });

  route("POST equipment", ({ room }, { body }) => {
    room.equipment = equipmentOf(body);
    announceRoom(messenger, room);
  });

  route("POST command", ({ room }, { body }) => {
    // Acknowledged or cancelled commands are gone from the queue, so asking for one of them is a
    // conflict.
    const command = room.commands.find(({ id }) => id === body.number("id"));
    if (!command) throw roomRefusal("room_conflict");
    return command;
  });

  route("POST request", ({ room }, { body }) => askToJoin(messenger, room, body.text("target")));

  route("POST media", async ({ room }, { body }) => {
    const { part } = room;
    const found = findSession(messenger, body.text("session_id"));
    // A token is given only for the present visit and only once the room is admitted; an
    // invitation alone is not enough.
    const isIn = isRoomParticipantAdmitted(part) && part?.generation === body.number("generation");
    if (!part || !isIn || !found || found.session.id !== part.session_id) throw roomRefusal("room_conflict");
    // The identity is that of the part, which holds the generation, so each visit enters the media
    // room under another identity.
    const admission = { identity: part.livekit_identity, name: room.name, avatarUrl: "", since: Date.now() };
    return {
      url: await messenger.media.url(),
      token: messenger.media.token({ room: roomOf(found.session), ...admission }),
    };
  });

  route("POST pairing", (computer) => {
    // Replaces the earlier code, so only the latest one shown can pair a tablet.
    computer.pairingCode = newCode();
    return { code: computer.pairingCode.text, expires_at: timeText(computer.pairingCode.expiresAt) };
  });

  route("GET controllers", ({ room }) => ({ controllers: [...room.controllers.values()] }));

  route("POST controllers", ({ room }, { body }) => {
    // The computer knows its tablets by id, while the map is keyed by digest, so the key has to be
    // searched for.
    const [digest, controller] = [...room.controllers].find(([, { id }]) => id === body.text("id")) ?? [];
    if (!digest || !controller) throw roomRefusal("room_conflict");
    if (body.flag("revoke")) {
      room.controllers.delete(digest);
      // Commands that the tablet had queued are dropped with it, so they are no longer handed to
      // the computer.
      room.commands = room.commands.filter(({ controller_id }) => controller_id !== controller.id);
    } else controller.confirmed = true;
    // Also ends the event stream of a revoked tablet, which finds itself missing from the map.
    announceRoom(messenger, room);
  });

  route("POST configuration", ({ grants }) => {
    // At most one configuration request is open per computer: a new one discards the earlier, even
    // if it was approved.
    grants.clear();
    const [id, code] = [randomUUID(), newCode()];
    grants.set(id, { code });
    return { id, code: code.text, expires_at: timeText(code.expiresAt) };
  });

  route("GET configuration", ({ grants }, { query }) => ({
    approved: (grants.get(query.get("id") ?? "")?.approvedUntil ?? 0) > Date.now(),
  }));

  route("POST retire", ({ room }) => withdrawComputer(messenger, room));
}

/** Its tablets go with it: they were let in at its screen. */
export function withdrawComputer(messenger: Messenger, room: StoredRoom): void {
  const { computer } = room;
  if (!computer) return;
  // Must come first: the computer is still attached, so its stream delivers "stopped" before the
  // announcement at the end closes it.
  finishPart(messenger, room);
  // Without a room, the computer's credential no longer opens the routes made by route().
  Object.assign(computer, { revoked: true, room: undefined });
  Object.assign(room, { computer: undefined, equipment: undefined, controllers: new Map(), commands: [] });
  announceRoom(messenger, room);
}

function isRegistered(computer: RoomComputer | undefined): computer is Registered {
  return computer?.room !== undefined;
}

function roomState({ id, name, part, commands }: StoredRoom): RoomState {
  return { room: { id, name }, participant: part ?? null, commands };
}

/**
 * Brings the room's part in line with what the computer reports. A report for the current visit
 * updates what is observed; one that does not know the visit ends it, unless the room has only
 * just joined.
 */
function followComputer(messenger: Messenger, { room, healthCode }: Registered, body: RequestBody): void {
  const { part } = room;
  if (!part || !isTakingPart(room)) return;
  // A snapshot to compare with at the end, so that a heartbeat with no news does not wake every
  // stream and the whole meeting.
  const before = JSON.stringify([part, room.commands]);
  // Acknowledgement is cumulative: with commands 4, 5 and 6 waiting, a report of 5 leaves only 6.
  room.commands = room.commands.filter(({ id }) => id > body.number("acknowledged_command"));
  // Never goes back and never passes the real revision. With 3 acknowledged and the part at 5, a
  // report of 7 gives 5 and a belated report of 2 leaves 3.
  part.acknowledged_revision = Math.max(
    part.acknowledged_revision ?? 0,
    Math.min(part.revision, body.number("revision")),
  );
  part.error_code = healthCode;
  // A heartbeat sent before the join can arrive after it and not name the meeting. With a join at
  // 0 ms, such a report at 4000 ms is ignored, while one at 6000 ms ends the visit. Without a
  // joined_at the difference is NaN, the comparison is false, and the visit goes on.
  const consents = body.text("session_id") === part.session_id && body.number("generation") === part.generation;
  if (consents) {
    // A report that names the visit proves that the computer is back.
    if (part.state === "reconnecting") part.state = "joined";
    part.observed_microphone = body.flag("microphone");
    part.observed_camera = body.flag("camera");
  } else if (isRoomParticipantAdmitted(part) && Date.now() - Date.parse(part.joined_at ?? "") > LATE_MS) {
    // The computer has restarted or stopped by itself, and does not come back without a new invitation.
    return finishPart(messenger, room);
  }
  if (before !== JSON.stringify([part, room.commands])) announceRoom(messenger, room);
}

/**
 * Unknown words fall back to a default: any kind but "rtsp" becomes "usb", and any layout but
 * "speaker" becomes "grid".
 */
function equipmentOf(body: RequestBody): RoomEquipment {
  return {
    cameras: body.records("cameras").map((camera) => ({
      id: camera.text("id"),
      name: camera.text("name"),
      kind: camera.text("kind") === "rtsp" ? "rtsp" : "usb",
    })),
    selected_camera: body.text("selected_camera"),
    microphone: body.text("microphone"),
    speaker: body.text("speaker"),
    volume: body.number("volume"),
    layout: body.text("layout") === "speaker" ? "speaker" : "grid",
  };
}
