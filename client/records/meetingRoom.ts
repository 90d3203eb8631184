export type RoomAvailability = "available" | "busy" | "offline" | "disabled" | "unenrolled";
export type RoomAction = "invite" | "approve" | "mute" | "stop_video" | "remove";

export interface MeetingRoom {
  id: string;
  name: string;
  availability: RoomAvailability;
}

/** A room as the administrators of its space see it. */
export interface SpaceRoom extends MeetingRoom {
  enabled: boolean;
  /** Present when a computer is registered to the room. */
  device_id?: string;
  health_code?: string;
}

export interface RoomActionRequest {
  request_key: string;
  session_id: string;
  room_id: string;
  /** Those of the room's participant record, or 0 when there is none yet. */
  generation: number;
  revision: number;
  action: RoomAction;
}
