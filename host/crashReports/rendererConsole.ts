import { screenCaptureHealth } from "../capture/captureHealth.ts";
import type { HostState } from "../hostState.ts";

const CAPTURE_PROBE_SPACING_MS = 10_000;

export interface ConsoleLine {
  level: "debug" | "info" | "warning" | "error";
  message: string;
  line: number;
  sourceId: string;
}

/** Warnings and errors of the client's pages go to the host's log; other lines only on request. */
export function handleRendererConsole(host: HostState, scope: string, reported: ConsoleLine): void {
  // The set-up screens of a room handle the passwords of its cameras.
  if (host.profile.roomModeActive) return;
  if (host.platform === "darwin" && isUnexpectedShareStop(reported.message)) void probeCaptureHealth(host);

  // The browser itself prints the whole address of a socket that failed, and ours carries the token.
  const line = { ...reported, message: reported.message.replace(/(token=)[^\s&'"]+/gi, "$1[REDACTED]") };
  if (host.settings.forwardRendererConsole) {
    if (host.settings.devServerUrl) process.stdout.write(`${scope} ${JSON.stringify(line)}\n`);
    host.log.info(scope, line);
  } else if (line.level === "error") {
    host.log.error(scope, line);
  } else if (line.level === "warning") {
    host.log.warn(scope, line);
  }
}

function isUnexpectedShareStop(message: string): boolean {
  return message.startsWith("[screen-share:recovery]") && message.includes('"event":"unexpected_stop"');
}

async function probeCaptureHealth(host: HostState): Promise<void> {
  if (Date.now() - host.lastCaptureProbeAt < CAPTURE_PROBE_SPACING_MS) return;
  host.lastCaptureProbeAt = Date.now();
  host.log.warn("[screen-share:capture-host]", await screenCaptureHealth(host.profile.userDataDir));
}
