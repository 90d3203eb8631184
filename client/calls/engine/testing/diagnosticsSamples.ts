import type { DiagnosticsPolicy } from "../diagnostics/diagnosticsPolicy.ts";
import type {
  BatchHeader,
  DiagnosticsBatch,
  DiagnosticsEventType,
  UnnumberedEvent,
} from "../diagnostics/diagnosticsRecords.ts";

export const HEADER: BatchHeader = {
  call_id: "0B9F1C3E-5A7D-4E21-9C44-2F6A8D1B7E30",
  call_kind: "direct",
  diagnostic_session_id: "6d1e0c52-8b3a-4f97-a1d4-93c7e25b0f68",
  platform: "web",
};

export const BARE_POLICY: DiagnosticsPolicy = { diagnostics_version: 2, policy_version: 1, mode: "enforce" };
export const FULL_POLICY: DiagnosticsPolicy = {
  ...BARE_POLICY,
  recovery_diagnostics: 1,
  conference_diagnostics: 1,
  audio_diagnostics: 1,
  field_diagnostics: 1,
};

export function batchWith(events: (DiagnosticsEventType | UnnumberedEvent)[], firstSequence = 1): DiagnosticsBatch {
  return {
    ...HEADER,
    version: 2,
    engine: "js",
    events: events.map((event, index) => ({
      ...(typeof event === "string" ? { event_type: event } : event),
      sequence: firstSequence + index,
      elapsed_ms: 0,
    })),
  };
}
