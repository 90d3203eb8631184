import type { RoomCamera, RoomLayout } from "./roomRecords.ts";

/** The equipment of a room's computer, as far as its page may know it: no camera's address or network. */
export interface PublicRoomConfig {
  sources: PublicRoomSource[];
  /** The id of the active source, or empty for none. */
  selectedCamera: string;
  /** Device ids; empty means the system's own choice. */
  microphoneId: string;
  speakerId: string;
  /** Empty means the display that the window is on. */
  displayId: string;
  volume: number;
  layout: RoomLayout;
}

export interface PublicRoomSource extends RoomCamera {
  /** Of a USB camera. */
  deviceId?: string;
  /** Holds the microphone back until a network camera's late picture has arrived. */
  audioDelayMs: number;
}

/** What the equipment page sends. A network camera's address and networks come only when somebody typed new ones. */
export interface RoomConfigInput extends PublicRoomConfig {
  sources: (PublicRoomSource & { url?: string; destinations?: string[] })[];
}
