import type { CallHistoryEntry } from "../../records/call.ts";
import { dedupedGet } from "../coalescing/InFlightReads.ts";

/** Apart from the other endpoints of calls: every start asks for it, to find a call that already rings. */
export function apiListCalls(token: string, signal?: AbortSignal) {
  return dedupedGet<{ calls?: CallHistoryEntry[] }>("/v1/calls", { token, signal });
}
