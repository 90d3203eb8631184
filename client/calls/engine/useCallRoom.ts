import { useLayoutEffect, useState, useSyncExternalStore } from "react";
import { CallRoomEngine } from "./CallRoomEngine.ts";
import type { CallRoomHandle, CallRoomInput } from "./room/CallRoomHandle.ts";
import { callKeyOf } from "./room/callRoomRegistry.ts";

interface HeldEngine {
  key: string;
  engine: CallRoomEngine;
  previous?: CallRoomEngine;
}

/** Keeps this device in the call's media room for as long as the view is mounted and the record says so. */
export function useCallRoom(input: CallRoomInput): CallRoomHandle {
  const key = callKeyOf(input.call.id, input.currentUserId, input.currentDeviceId);
  const [held, setHeld] = useState<HeldEngine>(() => ({ key, engine: CallRoomEngine.for(input) }));
  if (held.key !== key) setHeld({ key, engine: CallRoomEngine.for(input), previous: held.engine });
  const { engine, previous } = held;

  useLayoutEffect(() => engine.update(input));
  useLayoutEffect(() => {
    // A view that went on to another call will not come back for the room of the last.
    previous?.closeIfParked();
    return engine.hold();
  }, [engine, previous]);

  return useSyncExternalStore(engine.subscribe, engine.getHandle);
}
