import { onTestFinished, vi } from "vitest";
import type { DesktopBridge } from "../../../../shared/desktop/bridge.ts";
import type { Call, CallEndpoint } from "../../../records/call.ts";
import { CallRoomEngine } from "../CallRoomEngine.ts";
import { chosenDevices } from "../devices/chosenDevices.ts";
import { DEFAULT_DEVICE_ID } from "../devices/deviceListRules.ts";
import type { CallRoomInput, ParticipantUpdate } from "../room/CallRoomHandle.ts";
import { releaseAllCallRooms } from "../room/callRoomRegistry.ts";
import { mediaClient } from "../room/mediaClient.ts";
import { FakeDevices } from "./FakeDevices.ts";
import { type FakeCapture, FakeTrack } from "./fakeTracks.ts";
import { ScriptedRoom } from "./ScriptedRoom.ts";

type InputChange = Partial<Omit<CallRoomInput, "call">> & { call?: Partial<Call> };

export const ME = endpointOf("me", { is_current_device: true });
export const CONFERENCE = { max_participants: 100 };

/** Its media identity is the user id followed by ":laptop". */
export function endpointOf(userId: string, fields?: Partial<CallEndpoint>): CallEndpoint {
  return { user_id: userId, device_id: "laptop", livekit_identity: `${userId}:laptop`, state: "joined", ...fields };
}

/** The real engine with all its parts, on scripted rooms, fake devices and a fake clock. This device has joined. */
export async function scriptedCall(start: InputChange & { desktop?: boolean | Partial<DesktopBridge> } = {}) {
  const { desktop, ...firstInput } = start;
  const devices = new FakeDevices();
  const rooms: ScriptedRoom[] = [];
  const reports: ParticipantUpdate[] = [];
  installPage(devices, desktop);
  vi.spyOn(mediaClient, "createRoom").mockImplementation((options) => {
    const room = new ScriptedRoom(options, devices);
    // A room without options only warms the connection up.
    if (options) rooms.push(room);
    return room.asRoom;
  });
  for (const wrap of ["wrapAudioTrack", "wrapVideoTrack"] as const)
    vi.spyOn(mediaClient, wrap).mockImplementation(
      (capture: unknown, source: FakeTrack["source"]) => new FakeTrack(source, capture as FakeCapture) as never,
    );

  let input = merge(
    {
      call: {
        id: "call-1",
        kind: "audio",
        status: "active",
        created_by: "me",
        room_name: "room-1",
        join_token: "token-1",
        current_device_state: "joined",
        participants: [],
        endpoints: [ME],
      },
      currentUserId: "me",
      currentDeviceId: "laptop",
      liveKitUrl: "wss://media.example",
      onUpdateParticipant: (update) => reports.push(update),
    },
    firstInput,
  );
  let engine = CallRoomEngine.for(input);
  let letGo = engine.hold();
  const pass = async (ms = 0) => void (await vi.advanceTimersByTimeAsync(ms));
  await pass();

  return {
    devices,
    rooms,
    reports,
    pass,
    get handle() {
      return engine.getHandle();
    },
    /** The newest. */
    get room() {
      const room = rooms.at(-1);
      if (!room) throw new Error("No room has been opened");
      return room;
    },
    connect() {
      this.room.accept();
      return pass();
    },
    update(change: InputChange) {
      input = merge(input, change);
      engine.update(input);
      return pass();
    },
    unmount() {
      letGo();
      return pass();
    },
    mount() {
      engine = CallRoomEngine.for(input);
      letGo = engine.hold();
      return pass();
    },
  };
}

export type ScriptedCall = Awaited<ReturnType<typeof scriptedCall>>;

function merge(input: CallRoomInput, change: InputChange): CallRoomInput {
  return { ...input, ...change, call: { ...input.call, ...change.call } };
}

function installPage(mediaDevices: FakeDevices, desktop?: boolean | Partial<DesktopBridge>): void {
  vi.useFakeTimers();
  vi.stubGlobal("window", new EventTarget());
  vi.stubGlobal("document", new EventTarget());
  vi.stubGlobal("location", new URL("https://velmo.example/"));
  vi.stubGlobal("navigator", { mediaDevices, userAgent: "" });
  vi.stubGlobal("HTMLMediaElement", { prototype: { setSinkId: true } });
  if (desktop) vi.stubGlobal("velmoDesktop", desktop === true ? {} : desktop);
  onTestFinished(async () => {
    releaseAllCallRooms();
    Object.assign(chosenDevices, { microphone: DEFAULT_DEVICE_ID, output: DEFAULT_DEVICE_ID });
    await vi.advanceTimersByTimeAsync(0);
    vi.useRealTimers();
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  });
}
