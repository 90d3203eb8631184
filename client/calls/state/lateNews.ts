import type { CallEndpoint } from "../../records/call.ts";
import type { RealtimeEvent } from "../../records/realtimeEvent.ts";

/**
 * Whether this happened before the device came into the room. After a lost connection the server tells all that was
 * missed, and what it says of the time at the door must not put the user out again.
 */
export function precedesEntry({ occurred_at }: RealtimeEvent, endpoints: readonly CallEndpoint[] = []): boolean {
  const own = endpoints.find(({ is_current_device, state }) => is_current_device && state === "joined");
  return Date.parse(occurred_at ?? "") < Date.parse(own?.joined_at ?? "");
}
