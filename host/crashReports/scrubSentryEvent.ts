import type { CrashEvent } from "../../shared/crashReports/crashEvent.ts";
import { normalizeProcessGoneReason, normalizeProcessType } from "../../shared/crashReports/processNames.ts";
import { rebuildEvent } from "../../shared/crashReports/scrubEvent.ts";
import { asRecord, isInteger, isRecord } from "../../shared/untrusted.ts";

/** Every event passes through here before it leaves the computer, those of the pages included. */
export function scrubSentryEvent(event: unknown, assetFilenames: string[]): CrashEvent | null {
  if (!isRecord(event)) return null;
  const tags = asRecord(event.tags);
  const processTag = tags["event.process"] ?? tags.process_type;
  const processType = normalizeProcessType(processTag);
  const rebuilt = rebuildEvent(event, assetFilenames, processTag === undefined ? undefined : processType);

  const native = nativeProcessFailure(event);
  const supplied = asRecord(event.contexts).desktop_process_failure;
  const failure = native ?? (isRecord(supplied) ? processFailure(supplied) : null);
  if (failure) {
    const process = failure.event_type === "child_process_gone" ? "child process" : "renderer";
    return {
      ...rebuilt,
      message: `Desktop ${process} terminated unexpectedly`,
      fingerprint: native ? undefined : ["desktop-process-failure", failure.event_type, processType, failure.reason],
      contexts: { ...rebuilt.contexts, desktop_process_failure: failure },
    };
  }
  if (rebuilt.contexts?.desktop_renderer_state) {
    return {
      ...rebuilt,
      message: "Desktop renderer became unresponsive",
      fingerprint: ["desktop-renderer-unresponsive"],
    };
  }
  return rebuilt;
}

function nativeProcessFailure(event: Record<string, unknown>) {
  const tags = asRecord(event.tags);
  const processType = normalizeProcessType(tags["event.process"]);
  if (event.platform !== "native" || !("event.process" in tags) || processType === "main") return null;
  return processFailure({
    event_type: processType === "renderer" ? "renderer_gone" : "child_process_gone",
    reason: tags["exit.reason"],
    exit_code: asRecord(asRecord(asRecord(event.contexts).electron).details).exitCode,
  });
}

function processFailure({ event_type, reason, exit_code }: Record<string, unknown>) {
  return {
    event_type: event_type === "child_process_gone" ? "child_process_gone" : "renderer_gone",
    reason: normalizeProcessGoneReason(reason),
    exit_code: isInteger(exit_code) ? exit_code : null,
  };
}
