import { readStored } from "../../../../core/storage/webStorage.ts";

/** Set while the outbox's database holds anything, so that a start can tell without loading or opening it. */
export const HAS_LEFTOVERS_KEY = "velmo.call-diagnostic-outbox.pending";

export function hasLeftovers(): boolean {
  return readStored(HAS_LEFTOVERS_KEY) !== null;
}
