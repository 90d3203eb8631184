import { isOneOf } from "../../../../../shared/untrusted.ts";
import type { Listed } from "../diagnosticsRecords.ts";

export type MediaTransport = Listed<"transport">;

interface LocalCandidate {
  candidateType?: unknown;
  protocol?: unknown;
  relayProtocol?: unknown;
}

export function classifyTransport({ candidateType, protocol, relayProtocol }: LocalCandidate = {}): MediaTransport {
  if (isOneOf(["udp", "tcp", "tls"], relayProtocol)) return `turn-${relayProtocol}`;
  // A relayed candidate's protocol is that of the relay's far side, not of this computer's way to it.
  return candidateType !== "relay" && isOneOf(["udp", "tcp"], protocol) ? protocol : "unknown";
}
