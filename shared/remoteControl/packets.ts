/** Of data messages in the media room. The keys' names begin with it too. */
export const TOPIC = "velmo.remote-control.v1";
export const VERSION = 1;
export const MAX_PACKET_BYTES = 4096;

export const HEARTBEAT_MS = 1000;
/** Whoever has been silent for so long is gone, and a challenge that old is worth nothing. */
export const WATCHDOG_MS = 3000;

/** Moves may get lost or overtake one another, and have a stream of their own for that. */
export const streams = ["reliable", "pointer"] as const;
export const directions = ["controller", "host"] as const;
export type Stream = (typeof streams)[number];
export type Role = (typeof directions)[number];

export interface RemoteControlPacket {
  v: typeof VERSION;
  id: string;
  direction: Role;
  stream: Stream;
  seq: number;
  body: string;
}

/** In the clear: can the computer that shares this screen be controlled? */
export interface RemoteControlCapabilityMessage {
  kind: "capability-query" | "capability";
  version: typeof VERSION;
  trackSid: string;
  /** False in a query. */
  supported: boolean;
}
