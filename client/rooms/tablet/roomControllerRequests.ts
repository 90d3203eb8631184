import { readRoomEvents } from "../../../shared/rooms/readRoomEvents.ts";
import type { RoomControllerState } from "../../../shared/rooms/roomRecords.ts";
import { asRecord, isOneOf } from "../../../shared/untrusted.ts";

const BASE = "/v1/room-controllers/";
const REQUEST_MS = 10_000;
/** The others say nothing that somebody at the tablet could use. */
const TOLD_CODES = ["forbidden", "room_conflict", "room_mode_disabled", "media_maintenance"] as const;
/** The tablet has a credential of its own, which goes nowhere else. */
const ALONE = { credentials: "omit", redirect: "error" } as const satisfies RequestInit;

/** A failure's message is a code that `describeRoomError` knows. */
export async function roomControllerRequest<Reply = unknown>(
  credential: string,
  name: string,
  body?: object,
): Promise<Reply> {
  const response = await fetch(BASE + name, {
    ...ALONE,
    method: body ? "POST" : "GET",
    headers: { "Content-Type": "application/json", ...authorization(credential) },
    body: body && JSON.stringify(body),
    signal: AbortSignal.timeout(REQUEST_MS),
  });
  const reply: unknown = await response.json().catch(() => null);
  if (response.ok) return reply as Reply;
  const { code } = asRecord(reply);
  throw new Error(isOneOf(TOLD_CODES, code) ? code : "room_unavailable");
}

/** Ends with the server's stream, or fails. */
export async function streamRoomControllerEvents(
  credential: string,
  signal: AbortSignal,
  onState: (state: RoomControllerState) => void,
): Promise<void> {
  const response = await fetch(`${BASE}events`, { ...ALONE, headers: authorization(credential), signal });
  if (!response.ok || !response.body) throw new Error("forbidden");
  for await (const state of readRoomEvents(response.body)) {
    if (signal.aborted) return;
    onState(state as RoomControllerState);
  }
}

function authorization(credential: string): Record<string, string> {
  return credential ? { Authorization: `Bearer ${credential}` } : {};
}
