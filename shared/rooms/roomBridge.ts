import type { PublicRoomConfig, RoomConfigInput } from "./roomConfig.ts";
import type { RoomCommand, RoomController, RoomLayout, RoomParticipant } from "./roomRecords.ts";

/** What the host asks in its menu and the page in the settings before a personal computer becomes a room. */
export const ROOM_MODE_QUESTION = {
  title: "Сделать этот компьютер переговорной?",
  text: "Личный вход на нём завершится, а черновики и неотправленные сообщения удалятся.",
  confirmLabel: "Сделать переговорной",
};

/** Everything that the page of a room's computer draws. Each event "room-mode" brings it whole. */
export interface RoomSnapshot {
  name?: string;
  room_id?: string;
  participant?: RoomParticipant | null;
  commands?: RoomCommand[];
  enrolled: boolean;
  /** The registration that waits for an administrator. */
  enrollment?: RoomEnrollment;
  /** The last registration status that was not "enrolled", such as "expired" or "revoked". */
  enrollmentState?: string;
  config: PublicRoomConfig;
  /** This participation was accepted here and may capture now. */
  accepted: boolean;
  /** Goes back to the host as `intent_epoch` or `epoch`. Absent, as the next four, when the store cannot be read. */
  captureEpoch?: number;
  /** Capture is paused until the server confirms the participation again. */
  recovering?: boolean;
  /** The server has not confirmed yet that a source stopped here is off. */
  localStopPending?: boolean;
  /** Grows when the camera has to be started anew. */
  cameraRevision?: number;
  /** Network cameras can be used. */
  mediaAvailable?: boolean;
  online: boolean;
  /** "room_storage_unavailable": the stored settings cannot be read. Offer "exit-unenrolled". */
  storageError?: string;
}

export interface RoomEnrollment {
  code: string;
  expires_at?: string;
}

export interface RoomMediaStatus {
  generation: number;
  status: string;
}

/** Which participation an action of the controls was meant for. */
export interface RoomTarget {
  session_id: string;
  generation: number;
  revision: number;
  intent_epoch?: number;
}

interface RoomSources {
  microphone_enabled: boolean;
  camera_enabled: boolean;
}

/** What people do about the room's part in a meeting, at its computer and on its tablets. */
export type RoomControlAction =
  | "request"
  | "accept"
  | "media"
  | "stop-input"
  | "camera"
  | "volume"
  | "layout"
  | "retry"
  | "leave";

/** What the page of a room's computer can ask of the host: each action with its input and reply. */
export interface RoomActions {
  // These two also work outside room mode. A success of "enter" restarts the application.
  capabilities: [input: void, reply: { enabled: boolean }];
  enter: [input: void, reply: never];

  displays: [input: void, reply: { id: string; name: string }[]];
  /** Moves the window to the display of the stored configuration. */
  display: [input: void, reply: { ok: boolean }];
  /** Restarts the application in personal mode. */
  "exit-unenrolled": [input: void, reply: never];
  state: [input: void, reply: RoomSnapshot];
  enroll: [input: void, reply: RoomEnrollment];
  "reset-revoked": [input: void, reply: RoomSnapshot];

  /** A link or an id of a conference. */
  request: [input: { target: string }, reply: unknown];
  accept: [input: RoomTarget & RoomSources, reply: RoomSnapshot];
  media: [input: RoomTarget & RoomSources, reply: RoomSnapshot];
  leave: [input: Partial<RoomTarget>, reply: RoomSnapshot];
  /** Holds at once, whatever the server says. */
  "stop-input": [
    input: Omit<RoomTarget, "revision"> & { source: "microphone" | "camera"; revision?: number },
    reply: RoomSnapshot,
  ];
  camera: [input: { camera_id: string }, reply: RoomSnapshot];
  volume: [input: { volume: number }, reply: RoomSnapshot];
  layout: [input: { layout: RoomLayout }, reply: RoomSnapshot];
  retry: [input: void | Partial<RoomTarget>, reply: RoomSnapshot];

  command: [input: { id: number }, reply: { command: RoomCommand; state: RoomSnapshot }];
  ack: [input: { id: number }, reply: null];
  observe: [input: RoomObservation, reply: null];
  "capture-stopped": [input: { epoch: number }, reply: null];
  "media-token": [input: void, reply: { url: string; token: string }];

  pair: [input: void, reply: { code: string; expires_at: string }];
  controllers: [input: void, reply: { controllers: RoomController[] }];
  "confirm-controller": [input: { id: string; revoke?: true }, reply: unknown];

  configure: [input: void, reply: { id: string; code: string }];
  "configuration-status": [input: { id: string }, reply: { approved: boolean }];
  "save-configuration": [input: { approvalId: string; config: RoomConfigInput }, reply: RoomSnapshot];
  preview: [input: { approvalId: string }, reply: { expiresIn: number }];
  "stop-preview": [input: void, reply: null];
  /** Restarts the application in personal mode. */
  forget: [input: { approvalId: string }, reply: never];

  /** The operation's id has up to 64 letters, digits or hyphens. */
  "camera-start": [input: { id: string; operationId: string }, reply: { generation: number; offer: string }];
  "camera-answer": [
    input: { generation: number; answer: { type: "answer"; sdp: string } },
    reply: { generation: number } | null,
  ];
  "camera-stop": [input: { operationId: string }, reply: null];
}

/** What the page really sends to the conference. */
export interface RoomObservation {
  connected: boolean;
  microphone: boolean;
  camera: boolean;
  /** "ok", or the code of a failed microphone or camera. */
  health_code: string;
}
