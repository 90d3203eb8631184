import type { CallPresence } from "../../shared/desktop/callPresence.ts";
import { trimmedText } from "../../shared/untrusted.ts";
import { deliverRendererEvent } from "../bridge/events.ts";
import type { HostState } from "../hostState.ts";

export function setCallPresence(host: HostState, presence: CallPresence | null): void {
  host.lastKnownCallPresence = presence;
}

export function deliverCallPresence(host: HostState): void {
  deliverRendererEvent(host, "call-presence", { callPresence: host.lastKnownCallPresence });
}

/** Such as "call:42"; empty without a call. */
export function getCallPresenceSessionKey(presence: CallPresence | null): string {
  const [type, id] = [trimmedText(presence?.sessionType), trimmedText(presence?.sessionId)];
  return type && id ? `${type}:${id}` : "";
}

/** The key of the call in which this device takes part; empty while there is none, or it only rings. */
export function joinedSessionKey({ lastKnownCallPresence: presence }: HostState): string {
  return presence?.joined === true ? getCallPresenceSessionKey(presence) : "";
}
