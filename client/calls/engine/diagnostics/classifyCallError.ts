import type { Listed } from "./diagnosticsRecords.ts";

const REASONS: [Listed<"reason">, RegExp][] = [
  ["permission", /notallowed|permission|denied/i],
  ["device", /notfound|notreadable|device/i],
  ["media", /pc connection|peerconnection|ice|engine not connected/i],
  ["timeout", /timeout|timed out/i],
  ["signal", /websocket|signal/i],
];

/** An error's own words may hold an address or a token, so only its class is ever reported. */
export function classifyCallError(error: unknown): Listed<"reason"> {
  const text = error instanceof Error ? `${error.name} ${error.message}` : String(error);
  return REASONS.find(([, pattern]) => pattern.test(text))?.[0] ?? "unknown";
}
