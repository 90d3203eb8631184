import { serverNow } from "../serverClock.ts";
import { VERSION } from "./packets.ts";

/** The server's record of one request for control and of what became of it. It never sees an input. */
export interface RemoteControlSession {
  id: string;
  context_type: string;
  /** The running meeting. */
  context_id: string;
  /** The media room. */
  room: string;
  controller_identity: string;
  host_identity: string;
  /** The shared screen that the controller sees. */
  track_sid: string;
  controller_key: string;
  /** Comes with the consent. */
  host_key?: string;
  /** Anything but "pending" and "active" means that it is over. */
  state: string;
  expires_at?: string;
  controller_name?: string;
  /** "desktop-macos" or another system's name. */
  host_platform?: string;
}

const MAX_FIELD_LENGTH = 256;
const BINDING_FIELDS = [
  "id",
  "context_type",
  "context_id",
  "room",
  "controller_identity",
  "host_identity",
  "track_sid",
  "controller_key",
  "host_key",
] as const satisfies (keyof RemoteControlSession)[];

/** All that both ends have to agree on. If the server gave them different records, they cannot read each other. */
export function sessionContext(session: RemoteControlSession): string {
  const fields = BINDING_FIELDS.map((name): unknown => session[name]);
  if (!fields.every((field) => typeof field === "string" && field !== "" && field.length <= MAX_FIELD_LENGTH))
    throw new Error("invalid session");
  return JSON.stringify([VERSION, ...fields]);
}

/** A session without a readable end never expires. */
export function isExpired({ expires_at }: RemoteControlSession): boolean {
  return Date.parse(expires_at ?? "") <= serverNow();
}
