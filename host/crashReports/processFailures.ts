import {
  normalizeDesktopPlatform,
  normalizeProcessGoneReason,
  normalizeProcessType,
} from "../../shared/crashReports/processNames.ts";
import type { HostState } from "../hostState.ts";
import { recordDesktopLifecycle } from "../telemetry/lifecycleTelemetry.ts";

interface ProcessEnd {
  eventType: "renderer_gone" | "child_process_gone";
  processType: string;
  reason: string;
  exitCode: number;
}

/** Goes to the crash-report service and, as a lifecycle event, to the messenger server. */
export function reportDesktopProcessFailure(host: HostState, end: ProcessEnd): void {
  const reason = normalizeProcessGoneReason(end.reason);
  if (reason === "clean_exit") return;
  const event_type = end.eventType;
  const process_type = normalizeProcessType(end.processType);
  host.desktopSentry?.captureMessage({
    message: "Desktop process terminated unexpectedly",
    level: "error",
    tags: { desktop_platform: normalizeDesktopPlatform(host.platform), process_type },
    contexts: { desktop_process_failure: { event_type, reason, exit_code: end.exitCode } },
  });
  recordDesktopLifecycle(host, { event_type, process_type, reason });
}

export function reportRendererResponsiveness(
  host: HostState,
  event_type: "renderer_unresponsive" | "renderer_responsive",
): void {
  const hangs = event_type === "renderer_unresponsive";
  host.desktopSentry?.addBreadcrumb({ category: `desktop.${event_type}`, level: hangs ? "warning" : "info" });
  if (hangs) {
    host.desktopSentry?.captureMessage({
      message: "Desktop renderer became unresponsive",
      level: "warning",
      tags: { process_type: "renderer" },
      contexts: { desktop_renderer_state: { event_type } },
    });
  }
  recordDesktopLifecycle(host, { event_type, process_type: "renderer" });
}
