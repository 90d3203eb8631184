import { onTestFinished, vi } from "vitest";
import type { RoomSnapshot } from "../../shared/rooms/roomBridge.ts";
import type { RoomCommand, RoomParticipant } from "../../shared/rooms/roomRecords.ts";
import { defaultRoomConfig, type RoomConfig } from "./roomConfig.ts";
import { RoomDeviceHost } from "./RoomDeviceHost.ts";
import type { StoredDevice } from "./roomStore.ts";

type Answer = (body: Record<string, unknown>, action: string) => unknown;

export const INVITED: RoomParticipant = {
  session_id: "monday",
  room_id: "baikal",
  generation: 3,
  revision: 1,
  state: "invited",
  microphone_enabled: false,
  camera_enabled: false,
};

export const BOTH_ON = { microphone_enabled: true, camera_enabled: true };

/** A registered room's computer on a clock of its own, with a server that a test scripts. */
export function scriptedRoom(config: Partial<RoomConfig> = {}) {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());

  const server = {
    participant: null as RoomParticipant | null,
    commands: [] as RoomCommand[],
    /** Set to let every request fail with this code. */
    failure: "",
    /** How far its clock is ahead of the computer's. */
    aheadMs: 0,
    requests: [] as { action: string; body: Record<string, unknown> }[],
    /** In place of what it usually answers. */
    answers: {} as Record<string, Answer>,
    of: (action: string) => server.requests.filter((request) => request.action === action).map(({ body }) => body),
  };
  const usual: Record<string, Answer> = {
    heartbeat: () => ({
      room: { id: "baikal", name: "Байкал" },
      participant: server.participant,
      commands: server.commands,
    }),
    mutations(body) {
      const { action, microphone_enabled, camera_enabled } = body;
      const state = action === "leave" ? "stopped" : "joined";
      const revision = Number(body.revision) + 1;
      server.participant = { ...INVITED, ...server.participant, state, revision } as RoomParticipant;
      Object.assign(server.participant, { microphone_enabled, camera_enabled });
      return { participant: { ...server.participant } };
    },
    command: ({ id }) => server.commands.find((command) => command.id === id),
    events: () => null,
  };

  let stored: StoredDevice | Error = {
    config: { ...defaultRoomConfig(), ...config },
    credential: "secret",
    roomId: "baikal",
  };
  const media = {
    generation: 1,
    start: vi.fn(async () => ({ generation: 1, offer: "offer" })),
    answer: vi.fn(async () => ({ generation: 1 })),
    renew: vi.fn(async () => ({ generation: 1 })),
    stop: vi.fn(async () => {}),
    resourceSnapshot: () => ({ heap_bytes: 0, goroutines: 0 }),
  };
  const stopCapture = vi.fn();
  let latest: RoomSnapshot | undefined;
  const device = new RoomDeviceHost({
    store: {
      available: () => true,
      read() {
        if (stored instanceof Error) throw stored;
        return structuredClone(stored);
      },
      write: (value) => void (stored = structuredClone(value)),
      clear: () => void (stored = { config: defaultRoomConfig() }),
    },
    origin: "https://chat.example",
    async fetch(url, init) {
      const action = url.split("/v1/room-devices/")[1] ?? "";
      const body = JSON.parse(String(init?.body ?? "{}")) as Record<string, unknown>;
      server.requests.push({ action, body });
      if (server.failure) return Response.json({ code: server.failure }, { status: 403 });
      const answer = server.answers[action] ?? usual[action] ?? (() => ({}));
      const reply = await answer(body, action);
      const headers = { Date: new Date(Date.now() + server.aheadMs).toUTCString() };
      return reply === null ? new Response(null, { status: 204 }) : Response.json(reply, { headers });
    },
    media,
    platform: "linux",
    emit: (snapshot) => void (latest = snapshot),
    stopCapture,
  });

  const observe = (observed: object = {}) =>
    device.request("observe", { connected: true, microphone: true, camera: true, health_code: "ok", ...observed });
  return {
    device,
    server,
    media,
    /** How often the page was ended with all that it captured. */
    stopCapture,
    observe,
    shown: () => latest,
    store: (value: Error | Partial<StoredDevice>) =>
      void (stored = value instanceof Error || stored instanceof Error ? (value as Error) : { ...stored, ...value }),
    stored: () => stored as StoredDevice,
    /** As the page asks: with the participation and the epoch that it was shown. */
    ask: (action: string, input: object = {}) =>
      device.request(action, { ...latest?.participant, intent_epoch: latest?.captureEpoch, ...input }),
    /** Lets time go by with a page that reports every second what it sends. */
    async pass(milliseconds: number, observed: object | null = {}) {
      for (let left = milliseconds; left > 0; left -= 1000) {
        if (observed) await observe(observed);
        await vi.advanceTimersByTimeAsync(Math.min(left, 1000));
      }
    },
  };
}

export type ScriptedRoom = ReturnType<typeof scriptedRoom>;

/** In a meeting that it agreed to, with microphone and camera on. */
export async function roomInMeeting(config?: Partial<RoomConfig>): Promise<ScriptedRoom> {
  const room = scriptedRoom(config);
  room.server.participant = { ...INVITED };
  await room.device.start();
  await room.ask("accept", BOTH_ON);
  return room;
}
