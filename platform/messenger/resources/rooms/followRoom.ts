import { EventStreamReply } from "../../http/EventStreamReply.ts";
import type { Messenger } from "../../messenger.ts";
import type { StoredRoom } from "./storedRoom.ts";

/** Tells how the room stands, now and after every change. The stream ends when there is nothing more to tell. */
export function followRoom(
  { happenings }: Messenger,
  room: StoredRoom,
  stateOf: (room: StoredRoom) => object | null,
): EventStreamReply {
  return new EventStreamReply((send, end) => {
    const tell = (changed: StoredRoom) => {
      if (changed !== room) return;
      const state = stateOf(room);
      if (state) send(state);
      else end();
    };
    happenings.on("roomChanged", tell).on("networkLost", end);
    tell(room);
    return () => void happenings.off("roomChanged", tell).off("networkLost", end);
  });
}
