import type { DiagnosticsPolicyReader, DiagnosticsSender } from "../../../core/calls/diagnosticsBinding.ts";
import { secureUuid } from "../../../core/requests/secureUuid.ts";
import { isFieldDiagnosticsAllowed } from "../diagnostics/diagnosticsPolicy.ts";
import { callProblemLabels } from "./callHelpLabels.ts";
import type { RouteResult } from "./connectivityCheck.ts";

export interface RecentCall {
  id: string;
  kind: "direct" | "conference";
  participants?: number;
  title: string;
}

/** Made anew for each report: both belong to the account of that moment. */
export interface ReportChannel {
  platform: "desktop" | "web";
  readPolicy: DiagnosticsPolicyReader;
  send: DiagnosticsSender;
}

const MOST_PARTICIPANTS = 10_000;

export async function sendCallProblemReport(call: RecentCall, issue: string, channel: ReportChannel): Promise<void> {
  if ((await isFieldDiagnosticsAllowed(channel.readPolicy)) === false) throw new Error("feedback_unavailable");
  if (!Object.hasOwn(callProblemLabels, issue)) throw new Error("invalid_issue");
  const { participants = 0 } = call;
  const isCount = Number.isInteger(participants) && participants >= 1 && participants <= MOST_PARTICIPANTS;
  await sendEvents(call, channel, [
    {
      sequence: 1,
      elapsed_ms: 0,
      event_type: "user_feedback",
      issue,
      ...(isCount && { participant_count: participants }),
    },
  ]);
}

export async function sendConnectivityCheckReport(
  call: RecentCall,
  results: readonly RouteResult[],
  channel: ReportChannel,
): Promise<void> {
  if (results.length === 0 || (await isFieldDiagnosticsAllowed(channel.readPolicy)) === false) return;
  let elapsed = 0;
  const events = results.map(({ route, outcome, duration_ms }, index) => ({
    sequence: index + 1,
    elapsed_ms: (elapsed += duration_ms),
    event_type: "connection_check",
    check_route: route,
    check_outcome: outcome,
    duration_ms,
  }));
  await sendEvents(call, channel, events);
}

function sendEvents({ id, kind }: RecentCall, { platform, send }: ReportChannel, events: object[]): Promise<void> {
  return send({
    version: 2,
    engine: "js",
    platform,
    call_id: id,
    call_kind: kind,
    diagnostic_session_id: secureUuid(),
    events,
  });
}
