/*
 * Plays meetings with rooms from end to end against a test server: a RoomDeviceHost acts as the
 * room's computer, and signed callers act as the people. meetingWithRoom enrolls the computer,
 * starts it and opens a conference, in that order, and four of the tests build on it. Steps change
 * something over HTTP or through the device, then poll the newest snapshot until the change has
 * arrived. The last test has no computer and invites a sample room instead.
 */
import { expect, onTestFinished, test } from "vitest";
import type { Conference } from "../../../../client/records/conference.ts";
import type { MeetingRoom, SpaceRoom } from "../../../../client/records/meetingRoom.ts";
import { defaultRoomConfig } from "../../../../host/rooms/roomConfig.ts";
import { RoomDeviceHost } from "../../../../host/rooms/RoomDeviceHost.ts";
import type { StoredDevice } from "../../../../host/rooms/roomStore.ts";
import type { RoomSnapshot } from "../../../../shared/rooms/roomBridge.ts";
import type { RoomParticipant } from "../../../../shared/rooms/roomRecords.ts";
import { CHATS, PEOPLE, SAMPLE_ROOMS } from "../../sample/facts.ts";
import { BANK_SPACE_ID } from "../../sample/groupScripts.ts";
import type { MessengerServer } from "../../server.ts";
import { caller, callerAs, testServer } from "../../testClient.ts";

const { id: roomId, name: roomName } = SAMPLE_ROOMS.baikal;
const ROOM = `/v1/spaces/${BANK_SPACE_ID}/rooms/${roomId}`;

/** The real computer of a meeting room, without a window. */
async function roomComputer(server: MessengerServer) {
  // Kept in memory for each computer, so two of them in one test do not share a registration.
  let stored: StoredDevice = { config: defaultRoomConfig() };
  const device = new RoomDeviceHost({
    store: { available: () => true, read: () => stored, write: (value) => void (stored = value), clear: () => {} },
    origin: server.origin,
    fetch,
    media: null,
    platform: "linux",
    // Declared only below, because its first value comes from the device itself; emit must not
    // fire before the constructor has returned.
    emit: (snapshot) => void (latest = snapshot),
    stopCapture: () => {},
  });
  let latest: RoomSnapshot = device.snapshot();
  onTestFinished(() => device.close());
  return {
    device,
    ask: (action: string, input: object = {}) => device.request(action, { ...input }),
    /** With what the page would name of the participation that it sees. */
    act: (action: string, input: object = {}) =>
      device.request(action, { ...latest.participant, intent_epoch: latest.captureEpoch, ...input }),
    // Polls, since the device learns of changes at the server with a delay, and compares only the
    // fields that are named.
    shows: (snapshot: object) => expect.poll(() => latest).toMatchObject(snapshot),
  };
}

/** Павел manages the space and holds a meeting in it. */
async function meetingWithRoom() {
  const server = await testServer({ answersCalls: false });
  const pavel = callerAs(server, PEOPLE.pavel);
  const room = await roomComputer(server);
  const { code } = (await room.ask("enroll")) as { code: string };
  // The refusal comes before anything is changed, so the right code still works on the next line.
  expect(await pavel(`POST ${ROOM}/enroll`, { code: "WRONG" })).toMatchObject({ http: 400 });
  // Case and the dash do not count: matchesCode turns both "abcd-efgh" and "ABCD-EFGH" into
  // "ABCDEFGH".
  expect(await pavel(`POST ${ROOM}/enroll`, { code: code.toLowerCase() })).toMatchObject({ http: 200 });
  await room.device.start();
  const { conference } = await pavel<{ conference: Conference }>(
    `POST /v1/conversations/${CHATS.launch.id}/conference/start`,
  );
  const path = `/v1/conference-sessions/${conference.active_session_id}/rooms`;
  const rooms = () => pavel<{ rooms: MeetingRoom[]; room_participants: RoomParticipant[] }>(`GET ${path}`);
  return {
    server,
    pavel,
    room,
    conference,
    rooms,
    // Reads the participation anew before each action and sends its generation and revision along,
    // so that the manager acts on the state as it is now. Before the first invitation there is
    // none, and both go out as 0.
    async manage(action: string) {
      const part = (await rooms()).room_participants.at(-1);
      const seen = { generation: part?.generation ?? 0, revision: part?.revision ?? 0 };
      return pavel(`POST ${path}`, { room_id: roomId, session_id: conference.active_session_id, action, ...seen });
    },
  };
}

test("a room is invited, agrees, is muted by the manager, and leaves", async () => {
  const { room, rooms, manage, pavel, conference } = await meetingWithRoom();
  await room.shows({ enrolled: true, online: true, name: roomName });
  expect((await rooms()).rooms).toContainEqual({ id: roomId, name: roomName, availability: "available" });

  expect(await manage("invite")).toMatchObject({ http: 200 });
  await room.shows({ participant: { state: "invited", microphone_enabled: false }, accepted: false });
  // The room is already invited, so a second invitation conflicts even with the current generation
  // and revision.
  expect(await manage("invite")).toMatchObject({ http: 409 });
  // An invitation alone gives no access to the media; the room has to accept on its own side
  // first.
  await expect(room.ask("media-token")).rejects.toThrow("local_acceptance_required");

  await room.act("accept", { microphone_enabled: true, camera_enabled: true });
  await room.shows({ accepted: true, participant: { state: "joined", camera_enabled: true } });
  expect(await room.ask("media-token")).toMatchObject({ url: expect.stringMatching(/^ws/), token: expect.any(String) });

  // Takes away the microphone only: the camera that was switched on with the acceptance stays on.
  expect(await manage("mute")).toMatchObject({ http: 200 });
  await room.shows({ participant: { microphone_enabled: false, camera_enabled: true } });

  // Whoever goes leaves the room behind in the meeting.
  const left = await pavel<{ conference: Conference }>(`POST /v1/conferences/${conference.id}/leave`);
  expect(left.conference).toMatchObject({ status: "ongoing", room_participants: [{ room_id: roomId }] });

  // With Павел gone, the room is the last one in the meeting, so its leaving finishes the
  // conference.
  await room.act("leave");
  await room.shows({ accepted: false, participant: { state: "stopped" } });
  const after = await pavel<{ conference: Conference }>(`GET /v1/conferences/${conference.id}`);
  expect(after.conference.status).toBe("finished");
});

test("a room that asks to come in needs the manager's word and its own", async () => {
  const { room, manage, conference } = await meetingWithRoom();
  await expect(room.ask("request", { target: "https://example.org/conference/unknown" })).rejects.toThrow("forbidden");
  // The link's token leads to the conference, and the query behind it does no harm.
  await room.ask("request", { target: `https://example.org/join/${conference.join_link_token}?from=mail` });
  await room.shows({ participant: { state: "requested" } });
  // A request is not an invitation yet: until the manager approves, the room has nothing to
  // accept.
  await expect(room.act("accept")).rejects.toThrow("room_conflict");
  expect(await manage("approve")).toMatchObject({ http: 200 });
  await room.shows({ participant: { state: "invited" } });
  await room.act("accept", { microphone_enabled: true });
  expect(await manage("remove")).toMatchObject({ http: 200 });
  // Removed by the manager, the room is seen as stopping, whereas one that leaves by itself is
  // seen as stopped.
  await room.shows({ accepted: false, participant: { state: "stopping" } });
});

test("a tablet steers the room once it was let in there, until it is turned away", async () => {
  const { server, room, manage } = await meetingWithRoom();
  const { code } = (await room.ask("pair")) as { code: string };
  const anybody = caller(server);
  const { credential } = await anybody<{ credential: string }>("POST /v1/room-controllers/pair", {
    code,
    name: "Планшет",
  });
  // A pairing code serves one tablet; the second to type it is turned away.
  expect(await anybody("POST /v1/room-controllers/pair", { code, name: "Второй" })).toMatchObject({ http: 403 });

  const tablet = caller(server, credential);
  await manage("invite");
  await room.shows({ participant: { state: "invited" } });
  // A function, so that each attempt sends the participation as the device knows it at that
  // moment.
  const part = () => ({ ...room.device.state.participant });
  const accept = () =>
    tablet("POST /v1/room-controllers/mutations", { ...part(), action: "accept", microphone_enabled: true });
  // Pairing gives the tablet a credential but no power yet: the room's computer still has to
  // confirm it.
  expect(await accept()).toMatchObject({ http: 403, code: "forbidden" });

  const { controllers } = (await room.ask("controllers")) as { controllers: { id: string }[] };
  await room.ask("confirm-controller", { id: controllers[0]?.id });
  expect(await accept()).toMatchObject({ http: 200 });
  // The server's 200 means that the wish was queued. The computer finds it among its commands, and
  // the room joins only after the command has been taken up and acknowledged, which also empties
  // the list.
  await expect.poll(() => room.device.state.commands).toHaveLength(1);
  const id = room.device.state.commands[0]?.id;
  await room.ask("command", { id });
  await room.ask("ack", { id });
  await room.shows({ accepted: true, commands: [], participant: { state: "joined", microphone_enabled: true } });

  await room.ask("confirm-controller", { id: controllers[0]?.id, revoke: true });
  // The credential itself stops working, so even asking for the status is refused.
  expect(await tablet("GET /v1/room-controllers/pairing-status")).toMatchObject({ http: 403 });
});

test("another computer takes the room over, and the one before learns that it is out", async () => {
  const { server, pavel, room, manage } = await meetingWithRoom();
  await manage("invite");
  await room.shows({ participant: { state: "invited" } });
  await room.act("accept", { camera_enabled: true });
  const second = await roomComputer(server);
  const { code } = (await second.ask("enroll")) as { code: string };
  await pavel(`POST ${ROOM}/enroll`, { code });
  // Reports at once instead of waiting for the next regular report, whose answer would tell the
  // computer the same.
  await room.device.pulse();
  await room.shows({ accepted: false, enrollmentState: "revoked" });
  await second.device.pulse();
  // The new computer does not inherit the place in the meeting: it finds the part already stopped,
  // which is why the room counts as available below and not as busy.
  await second.shows({ enrolled: true, participant: { state: "stopped" } });
  const { rooms } = await pavel<{ rooms: SpaceRoom[] }>(`GET /v1/spaces/${BANK_SPACE_ID}/rooms`);
  expect(rooms).toContainEqual(expect.objectContaining({ id: roomId, availability: "available" }));
  // The list is for those who manage the space, and the route checks this before it collects any
  // room.
  expect(await callerAs(server, PEOPLE.olga)(`GET /v1/spaces/${BANK_SPACE_ID}/rooms`)).toMatchObject({ http: 403 });
});

test("one person alone sees a sample room come, and it does not stay behind", async () => {
  const server = await testServer({ answersCalls: true, answerPace: 0.01 });
  const pavel = callerAs(server, PEOPLE.pavel);
  const { conference } = await pavel<{ conference: Conference }>(
    `POST /v1/conversations/${CHATS.launch.id}/conference/start`,
  );
  // Names neither generation nor revision, unlike manage, as the room has had no part yet.
  const invitation = { room_id: SAMPLE_ROOMS.ladoga.id, action: "invite" };
  await pavel(`POST /v1/conference-sessions/${conference.active_session_id}/rooms`, invitation);
  const read = async () => (await pavel<{ conference: Conference }>(`GET /v1/conferences/${conference.id}`)).conference;
  await expect.poll(async () => (await read()).room_participants).toMatchObject([{ state: "joined" }]);
  await pavel(`POST /v1/conferences/${conference.id}/leave`);
  // A played room does not keep the meeting going as an enrolled one does. The end comes with a
  // delay, hence more time than the one second that poll allows by default.
  await expect.poll(async () => (await read()).status, { timeout: 5000 }).toBe("finished");
});
