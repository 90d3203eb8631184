// The records that a meeting room's computer, its tablets and the people who manage it see alike.

export type RoomParticipantState = "requested" | "invited" | "joined" | "reconnecting" | "stopping" | "stopped";

/** A room's part in one session. A new invitation to the same session has a higher generation. */
export interface RoomParticipant {
  session_id: string;
  generation: number;
  /** Grows with every change of this participation. */
  revision: number;
  /** The last revision that the room's computer has carried out. */
  acknowledged_revision?: number;
  room_id: string;
  name?: string;
  state: RoomParticipantState;
  /** "ok", or what the room's computer last reported. */
  error_code?: string;
  microphone_enabled?: boolean;
  camera_enabled?: boolean;
  livekit_identity?: string;
  joined_at?: string;
  /** What the room's computer really sends. */
  observed_microphone?: boolean;
  observed_camera?: boolean;
}

export type RoomLayout = "grid" | "speaker";

/** What a tablet may ask of the room's computer. A tablet's "leave" is the server's to carry out. */
export type RoomCommandAction = "accept" | "media" | "camera" | "volume" | "layout" | "retry";

/** A tablet's wish, held by the server until the room's computer acknowledges it. */
export interface RoomCommand {
  id: number;
  controller_id: string;
  session_id: string;
  generation: number;
  action: RoomCommandAction;
  payload: {
    /** The participant's revision that the tablet saw. */
    revision: number;
    microphone_enabled?: boolean;
    camera_enabled?: boolean;
    camera_id?: string;
    volume?: number;
    layout?: RoomLayout;
  };
}

/** A tablet that was paired with a room. */
export interface RoomController {
  id: string;
  name: string;
  /** Somebody at the room's computer has let it in. */
  confirmed: boolean;
}

export interface RoomCamera {
  id: string;
  name: string;
  kind: "usb" | "rtsp";
}

/** The room's equipment as its computer reports it. */
export interface RoomEquipment {
  cameras: RoomCamera[];
  /** Empty for none. */
  selected_camera: string;
  microphone: string;
  speaker: string;
  volume: number;
  layout: RoomLayout;
}

/** What the server tells a tablet, whole with every change. */
export interface RoomControllerState {
  name: string;
  participant?: RoomParticipant | null;
  commands?: RoomCommand[];
  equipment?: RoomEquipment;
}

export function isRoomParticipantAdmitted(participant: RoomParticipant | null | undefined): boolean {
  return participant?.state === "joined" || participant?.state === "reconnecting";
}

/** Consent and capture hold for exactly one participation. Empty without one. */
export function roomParticipantKey(participant: RoomParticipant | null | undefined): string {
  return participant ? `${participant.session_id}:${participant.generation}` : "";
}
