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

  const line = { ...reported, message: withoutQueries(reported.message), sourceId: withoutQueries(reported.sourceId) };
  if (host.settings.DESKTOP_FORWARD_RENDERER_CONSOLE) {
    if (host.settings.DEV_SERVER_URL) process.stdout.write(`${scope} ${JSON.stringify(line)}\n`);
    host.log.info(scope, line);
  } else if (line.level === "error") {
    host.log.error(scope, line);
  } else if (line.level === "warning") {
    host.log.warn(scope, line);
  }
}

/** The browser prints the whole address of a request that failed, with its token or with what somebody searched for. */
function withoutQueries(text: string): string {
  return text.replace(/\?[\w%.-]+=[^\s'"]*/g, "?[REDACTED]");
}

/** The line with which the client's `ScreenShare` reports a share that ended by itself. */
function isUnexpectedShareStop(message: string): boolean {
  return message.startsWith("[screen-share:recovery]") && message.includes('"event":"unexpected_stop"');
}

async function probeCaptureHealth(host: HostState): Promise<void> {
  if (Date.now() - host.lastCaptureProbeAt < CAPTURE_PROBE_SPACING_MS) return;
  host.lastCaptureProbeAt = Date.now();
  host.log.warn("[screen-share:capture-host]", await screenCaptureHealth(host.profile.userDataDir));
}
