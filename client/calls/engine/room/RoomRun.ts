import type { Room, RoomEventCallbacks } from "livekit-client";

/** Rooms that were left for good. Work that finishes late must not put anything into them. */
export const releasedCallRooms = new WeakSet<Room>();

/** The time during which one room object is the call's room. */
export class RoomRun {
  readonly room: Room;
  readonly #life = new AbortController();
  readonly signal = this.#life.signal;

  constructor(room: Room) {
    this.room = room;
  }

  get isCurrent(): boolean {
    return !this.signal.aborted;
  }

  on<Event extends keyof RoomEventCallbacks>(event: Event, handler: RoomEventCallbacks[Event]): void {
    // An event that is being delivered still reaches listeners that were removed meanwhile.
    const guarded = ((...values: unknown[]) => {
      if (this.isCurrent) Reflect.apply(handler, undefined, values);
    }) as RoomEventCallbacks[Event];
    this.room.on(event, guarded);
    this.signal.addEventListener("abort", () => this.room.off(event, guarded), { once: true });
  }

  end(): void {
    this.#life.abort();
  }
}
