import { ConnectionState, type Room, RoomEvent } from "livekit-client";
import { abortableDelay } from "../../../core/scheduling/abortableDelay.ts";
import type { RoomConnectionState } from "./CallRoomHandle.ts";
import { isEngineTimeout } from "./roomErrors.ts";

const PUBLISH_TRIES = 3;
const PUBLISH_PAUSE_MS = 250;

const ROOM_STATES: Record<ConnectionState, RoomConnectionState> = {
  [ConnectionState.Connected]: "connected",
  [ConnectionState.Connecting]: "connecting",
  [ConnectionState.Reconnecting]: "reconnecting",
  [ConnectionState.SignalReconnecting]: "idle",
  [ConnectionState.Disconnected]: "failed",
};

export function roomStateOf(room: Room | null | undefined): RoomConnectionState {
  return room ? ROOM_STATES[room.state] : "idle";
}

export function isRoomConnected(room: Room | null | undefined): boolean {
  return room?.state === ConnectionState.Connected;
}

export function isDisconnected(room: Room): boolean {
  return room.state === ConnectionState.Disconnected;
}

/** Nothing has come for some seconds. The signalling may well go on, and the media library waits half a minute. */
export function isMediaCut(room: Room): boolean {
  const { publisher, subscriber } = room.engine?.pcManager ?? {};
  return [publisher, subscriber].some((connection) => connection?.getICEConnectionState() === "disconnected");
}

/** Never fails: the caller looks at the state afterwards. */
export function waitForRoomConnected(room: Room, ms: number): Promise<void> {
  if (isRoomConnected(room)) return Promise.resolve();
  return new Promise((resolve) => {
    const timer = setTimeout(finish, ms);
    room.on(RoomEvent.ConnectionStateChanged, look);

    function look() {
      if (isRoomConnected(room) || isDisconnected(room)) finish();
    }
    function finish() {
      clearTimeout(timer);
      room.off(RoomEvent.ConnectionStateChanged, look);
      resolve();
    }
  });
}

export async function retryOnEngineTimeout<Result>(step: () => Promise<Result>): Promise<Result> {
  for (let tries = 1; ; tries++) {
    try {
      return await step();
    } catch (error) {
      if (tries === PUBLISH_TRIES || !isEngineTimeout(error)) throw error;
      await abortableDelay(PUBLISH_PAUSE_MS * tries);
    }
  }
}
