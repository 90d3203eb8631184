import type { RoomSnapshot } from "../../shared/rooms/roomBridge.ts";
import type { RoomCommand, RoomParticipant } from "../../shared/rooms/roomRecords.ts";
import type { CaptureGate } from "./CaptureGate.ts";
import type { RoomMediaHost } from "./RoomMediaHost.ts";
import type { RoomServiceClient } from "./RoomServiceClient.ts";
import type { RoomStore } from "./roomStore.ts";

/** What the server last told, whole, with what this computer adds. */
export interface RoomState {
  name?: string;
  room_id?: string;
  participant: RoomParticipant | null;
  commands: RoomCommand[];
  /** The last status of the registration that was not "enrolled". */
  enrollmentState?: string;
  cameraRevision?: number;
}

/** What the parts of a meeting-room computer share. */
export interface RoomDevice {
  readonly gate: CaptureGate;
  readonly store: RoomStore;
  readonly service: RoomServiceClient;
  /** Absent where network cameras cannot be used. */
  readonly media: Pick<RoomMediaHost, "start" | "answer" | "renew" | "stop" | "resourceSnapshot" | "generation"> | null;
  state: RoomState;
  snapshot(): RoomSnapshot;
  /** Tells the page instead of failing when the settings cannot be read. */
  snapshotOrFailure(): RoomSnapshot;
  publish(): void;
  /** Drops a state that is older than the one known. */
  applyState(state: Partial<RoomState>): void;
  safetyStop(): void;
  /** Without waiting for it. */
  stopNetworkCamera(): void;
}
