import type { Room } from "livekit-client";
import type { CallFacts } from "./callFacts.ts";
import type { CallRoomInput, ParticipantUpdate, ResumeMediaRequest, RoomConnectionState } from "./CallRoomHandle.ts";
import type { RoomRun } from "./RoomRun.ts";

export type MediaErrorSource = "room" | "microphone" | "devices" | "camera" | "screen";

/** What a part sees of the engine. One engine serves one call of one device, and every value here is current. */
export interface EngineHost {
  readonly input: CallRoomInput;
  readonly facts: CallFacts;
  /** False as well once the engine has been closed or released. */
  readonly joined: boolean;
  /** Of the media server; empty while unknown. */
  readonly address: string;
  readonly room: Room | null;
  readonly roomState: RoomConnectionState;
  /** A part's state changed: after the current work every part is synced and the handle is read again. */
  changed(): void;
  showError(source: MediaErrorSource, message: string): void;
  /**
   * What the user asks for clears any error but the room's, which no device can mend. Work that starts by itself names
   * its source and leaves the others'.
   */
  clearError(source?: MediaErrorSource): void;
  report(update: ParticipantUpdate): void;
  /** The user has chosen for themselves, so what was on before a reload no longer counts. */
  dismissResume(): void;
}

/** One subject of the engine, told of the room's life in the order of `createCallRoomParts`. */
export interface EnginePart {
  /** Something may have changed: the inputs, `joined`, the room, its state or a part. See `Reaction`. */
  sync?(): void;
  /** A new room is about to connect. What is registered through the run ends with it. */
  roomCreated?(run: RoomRun): void;
  /** The first connection of this room stands. Later ones are the room's own events. */
  roomConnected?(run: RoomRun): void;
  connectFailed?(room: Room, error: unknown): void;
  /** The room disconnected by itself. Another may follow. */
  roomLost?(room: Room): void;
  /** The room's tracks should be read again, since the library does not announce every change. */
  mediaRefreshed?(room: Room): void;
  /** A conference was rejoined after a reload, and its room is connected. */
  resume?(request: ResumeMediaRequest): void;
  /** The room is about to be disconnected and is never used again. Another may follow. */
  roomClosing?(room: Room): void;
  /** No room follows: stop every capture and timer. Comes before `roomClosing`. The device may still join anew. */
  left?(): void;
}
