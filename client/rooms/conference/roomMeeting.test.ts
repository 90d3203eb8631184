import { ConnectionState, type Room, Track } from "livekit-client";
import { expect, onTestFinished, test, vi } from "vitest";
import type { RoomSnapshot } from "../../../shared/rooms/roomBridge.ts";
import type { RoomParticipant } from "../../../shared/rooms/roomRecords.ts";
import { mediaClient } from "../../calls/engine/room/mediaClient.ts";
import { FakeDevices } from "../../calls/engine/testing/FakeDevices.ts";
import { FakeCapture, fakeStream, FakeTrack } from "../../calls/engine/testing/fakeTracks.ts";
import { ScriptedRoom } from "../../calls/engine/testing/ScriptedRoom.ts";
import { participantOf, scriptedRoomHost, snapshotOf } from "../testing/scriptedRoomHost.ts";
import { keepLoopbackHostCandidates } from "./receiveRtspCamera.ts";
import { RoomMeeting } from "./RoomMeeting.ts";
import { chooseRoomTiles, listRoomTiles, presentParticipants } from "./roomTiles.ts";

/** A meeting on a scripted media room, fake devices and a fake clock. The room has joined with sound and picture. */
async function joinedMeeting() {
  const devices = new FakeDevices();
  const room = new ScriptedRoom({}, devices);
  vi.useFakeTimers();
  vi.stubGlobal("navigator", { mediaDevices: devices });
  installAudio();
  vi.spyOn(mediaClient, "createRoom").mockReturnValue(room.asRoom);
  for (const wrap of ["wrapAudioTrack", "wrapVideoTrack"] as const)
    vi.spyOn(mediaClient, wrap).mockImplementation(
      (capture: unknown, source: Track.Source) => new FakeTrack(source, capture as FakeCapture) as never,
    );
  const host = scriptedRoomHost({ "media-token": () => ({ url: "wss://media.example", token: "token" }) });
  const meeting = new RoomMeeting(snapshotOf());
  Object.assign(room, { startAudio: async () => {} });
  const leave = meeting.join();
  const pass = async (ms = 0) => void (await vi.advanceTimersByTimeAsync(ms));
  onTestFinished(async () => {
    leave();
    await pass();
    vi.useRealTimers();
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  });
  await pass();
  room.accept();
  await pass();
  return {
    host,
    devices,
    room,
    meeting,
    leave,
    pass,
    follow: (part: Partial<RoomParticipant>, change: Partial<RoomSnapshot> = {}) =>
      meeting.follow(snapshotOf({ participant: participantOf(part), ...change })),
    observed: () => host.asked().findLast(([action]) => action === "observe")?.[1],
    sent: () => [...room.localParticipant.trackPublications.values()].map(({ source }) => source).sort(),
  };
}

const withCamera = (selectedCamera: string) => ({ config: { ...snapshotOf().config, selectedCamera } });

test("what is turned off ends at once and is told, whatever else is under way", async () => {
  const { devices, room, follow, observed, sent, pass } = await joinedMeeting();
  expect(sent()).toEqual([Track.Source.Camera, Track.Source.Microphone]);
  expect(observed()).toEqual({ connected: true, microphone: true, camera: true, health_code: "ok" });

  const openSlowCamera = devices.holdNext();
  follow({}, withCamera("board"));
  await pass();
  follow({ microphone_enabled: false }, withCamera("board"));
  expect(devices.live()).toEqual([]);
  expect(observed()).toMatchObject({ microphone: false });
  openSlowCamera();
  await pass();
  expect(sent()).toEqual([Track.Source.Camera]);

  // The connection is lost, and somebody in the room stops the camera.
  room.become(ConnectionState.Reconnecting);
  follow({ microphone_enabled: false, camera_enabled: false }, withCamera("board"));
  expect(devices.live()).toEqual([]);
  expect(observed()).toMatchObject({ connected: false, camera: false });
  follow({ camera_enabled: true }, withCamera("board"));
  room.become(ConnectionState.Connected);
  await pass();
  expect(sent()).toEqual([Track.Source.Camera, Track.Source.Microphone]);
});

test("after the end nothing is captured, not even by a device that opens late", async () => {
  const { devices, follow, leave, pass } = await joinedMeeting();
  const openLate = devices.holdNext();
  follow({}, withCamera("board"));
  await pass();
  leave();
  expect(devices.live()).toEqual([]);
  openLate();
  await pass();
  expect(devices.live()).toEqual([]);
  expect(devices.opened).toHaveLength(3);
});

test("a camera that fails is tried three times more, and again when somebody asks for it", async () => {
  const { devices, meeting, follow, observed, sent, pass } = await joinedMeeting();
  const tries = () => devices.requests.filter(({ video }) => video).length;
  devices.failNext("NotReadableError", "NotReadableError", "NotReadableError");
  devices.live("video")[0]?.end();
  expect(observed()).toMatchObject({ camera: false, health_code: "camera_media_failed" });
  for (const [index, pause] of [1000, 2000, 4000].entries()) {
    await pass(pause - 1);
    expect(tries()).toBe(index + 1);
    await pass(1);
    expect(tries()).toBe(index + 2);
  }
  await pass(60_000);
  expect(tries()).toBe(4);
  expect(meeting.publisher.camera.failure).toBe("camera_media_failed");
  expect(sent()).toEqual([Track.Source.Microphone]);
  follow({ revision: 2 }, { cameraRevision: 1 });
  await pass();
  expect(observed()).toMatchObject({ camera: true, health_code: "ok" });
});

test("a camera that nobody has chosen is told as a failure", async () => {
  const { follow, observed, pass } = await joinedMeeting();
  follow({ camera_enabled: false }, withCamera(""));
  await pass();
  follow({}, withCamera(""));
  await pass();
  expect(observed()).toMatchObject({ camera: false, health_code: "camera_configuration" });
});

test("the screen comes after its owner's camera, and a pin outlives its tile", async () => {
  const room = new ScriptedRoom();
  const marina = Object.assign(room.enter("marina:web"), { name: "Марина" });
  marina.publish(Track.Source.ScreenShare);
  room.enter("velmo-room:ladoga:1");
  const tiles = listRoomTiles(presentParticipants(room as unknown as Room), "Байкал");
  expect(tiles.map(({ name }) => name)).toEqual(["Байкал · здесь", "Марина", "Экран · Марина", "Участник"]);
  expect(tiles.map(({ isRoom }) => isRoom)).toEqual([false, false, false, true]);
  const shown = (...choice: ["grid" | "speaker", string]) => chooseRoomTiles(tiles, ...choice).map(({ id }) => id);
  expect(shown("grid", "")).toHaveLength(4);
  expect(shown("speaker", "")).toEqual(["marina:web:screen"]);
  expect(shown("grid", "marina:web")).toEqual(["marina:web"]);
  expect(shown("grid", "olga:web")).toEqual(["marina:web:screen"]);
});

test("a network camera's picture never leaves this computer", () => {
  const candidate = (protocol: string, address: string) =>
    `a=candidate:1 1 ${protocol} 2122260223 ${address} 50000 typ host generation 0`;
  const kept = ["v=0", candidate("udp", "127.0.0.1"), candidate("UDP", "::1"), "a=mid:0", ""];
  const all = [...kept.slice(0, 3), candidate("udp", "192.168.1.5"), candidate("tcp", "127.0.0.1"), ...kept.slice(3)];
  expect(keepLoopbackHostCandidates(all.join("\r\n"))).toBe(kept.join("\r\n"));
  expect(keepLoopbackHostCandidates(all.join("\n"))).toBe(kept.join("\r\n"));
});

/** Only what the microphone's way through the audio graph needs. */
function installAudio(): void {
  const node = () => ({ connect: (next: unknown) => next, disconnect() {} });
  vi.stubGlobal("MediaStream", class {});
  vi.stubGlobal(
    "AudioContext",
    class {
      resume = async () => {};
      close = async () => {};
      createMediaStreamSource = node;
      createDelay = () => ({ ...node(), delayTime: { value: 0 } });
    },
  );
  vi.stubGlobal(
    "MediaStreamAudioDestinationNode",
    class {
      stream = fakeStream(new FakeCapture("audio"));
    },
  );
}
