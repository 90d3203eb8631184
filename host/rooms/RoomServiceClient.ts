import type { RoomObservation } from "../../shared/rooms/roomBridge.ts";
import { readRoomEvents } from "../../shared/rooms/readRoomEvents.ts";
import { hearServerTime } from "../../shared/serverClock.ts";
import { asRecord, isOneOf } from "../../shared/untrusted.ts";
import type { HostFetch } from "../hostState.ts";

/** How things stand at the computer. Without consent it names no session. */
export interface RoomHeartbeatRequest extends Partial<RoomObservation> {
  /** New after every stop, so that the server can tell what it hears of. */
  boot_id: string;
  session_id: string;
  generation: number;
  revision: number;
  /** Of the program that reads network cameras. */
  helper_resources: { heap_bytes: number; goroutines: number };
  acknowledged_command: number;
}

export interface RoomMutationRequest {
  request_key: string;
  session_id: string;
  room_id: string;
  generation: number;
  revision: number;
  action: "accept" | "media" | "leave";
  /** The tablet's command that is being carried out, or 0. */
  command_id: number;
  microphone_enabled: boolean;
  camera_enabled: boolean;
}

/** The server's own words for a failure. All others are "room_unavailable". */
const SERVICE_CODES = [
  "room_mode_disabled",
  "room_conflict",
  "forbidden",
  "media_maintenance",
  "room_unavailable",
  "rate_limited",
] as const;

const REQUEST_MS = 5000;
/** Nothing of this computer's browser goes along, and the credential reaches no other address. */
const ALONE = { credentials: "omit", redirect: "error" } as const satisfies RequestInit;

/** Speaks to the server as a registered computer, not as a person. */
export class RoomServiceClient {
  readonly #base: string;
  readonly #fetch: HostFetch;
  readonly #credential: () => string | undefined;

  constructor(origin: string, fetch: HostFetch, credential: () => string | undefined) {
    this.#base = `${origin}/v1/room-devices/`;
    this.#fetch = fetch;
    this.#credential = credential;
  }

  /** Posts the body; without one it reads. */
  async request<Reply = unknown>(action: string, body?: object, credential = this.#credential()): Promise<Reply> {
    const response = await this.#fetch(this.#base + action, {
      ...ALONE,
      method: body ? "POST" : "GET",
      headers: { "Content-Type": "application/json", ...authorization(credential) },
      body: body && JSON.stringify(body),
      signal: AbortSignal.timeout(REQUEST_MS),
    });
    hearServerTime(response);
    if (response.ok) return (await response.json()) as Reply;
    const { code } = asRecord(await response.json().catch(() => null));
    throw new Error(isOneOf(SERVICE_CODES, code) ? code : "room_unavailable");
  }

  /** Gives each event's data to `apply`, until the stream ends or fails, is aborted, or has another credential. */
  async follow(signal: AbortSignal, apply: (data: unknown) => void): Promise<void> {
    const credential = this.#credential();
    const response = await this.#fetch(`${this.#base}events`, {
      ...ALONE,
      headers: authorization(credential),
      signal,
    });
    if (!response.ok || !response.body) return;
    for await (const data of readRoomEvents(response.body)) {
      if (signal.aborted || this.#credential() !== credential) return;
      apply(data);
    }
  }
}

function authorization(credential: string | undefined): Record<string, string> {
  return credential ? { Authorization: `Bearer ${credential}` } : {};
}
