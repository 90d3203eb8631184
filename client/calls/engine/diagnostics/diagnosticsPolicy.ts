import { isOneOf, isRecord } from "../../../../shared/untrusted.ts";
import type { DiagnosticsPolicyReader } from "../../../core/calls/diagnosticsBinding.ts";
import { ApiRequestError } from "../../../core/requests/ApiRequestError.ts";

const MEDIA_POLICY_MODES = ["off", "observe", "enforce"] as const;

export type MediaPolicyMode = (typeof MEDIA_POLICY_MODES)[number];

/** What the server lets clients report. A family of events is on only when its flag is exactly 1. */
export interface DiagnosticsPolicy {
  diagnostics_version: 2;
  policy_version: 1;
  mode: MediaPolicyMode;
  recovery_diagnostics?: unknown;
  conference_diagnostics?: unknown;
  audio_diagnostics?: unknown;
  field_diagnostics?: unknown;
}

export function parseDiagnosticsPolicy(value: unknown): DiagnosticsPolicy | undefined {
  if (!isRecord(value)) return undefined;
  const { diagnostics_version, policy_version, mode } = value;
  const known = diagnostics_version === 2 && policy_version === 1 && isOneOf(MEDIA_POLICY_MODES, mode);
  return known ? { ...value, diagnostics_version, policy_version, mode } : undefined;
}

/** Undefined when the server could not be asked, which is just when people have something to report. */
export async function isFieldDiagnosticsAllowed(readPolicy: DiagnosticsPolicyReader): Promise<boolean | undefined> {
  try {
    return parseDiagnosticsPolicy(await readPolicy())?.field_diagnostics === 1;
  } catch (error) {
    const refused =
      error instanceof ApiRequestError && error.status >= 400 && error.status < 500 && error.status !== 429;
    return refused ? false : undefined;
  }
}
