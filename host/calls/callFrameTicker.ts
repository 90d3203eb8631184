import { deliverRendererEvent } from "../bridge/events.ts";
import type { HostState } from "../hostState.ts";
import { isAlive, isShown } from "../windows/windowState.ts";

const TICK_MS = 67;

/** A hidden page gets no animation frames. While the compact window shows a call, the host's tick keeps its camera going. */
export function syncCallFrameTicker(host: HostState): void {
  if (needsTicks(host)) {
    host.callFrameTickTimer ??= setInterval(() => tick(host), TICK_MS).unref();
  } else if (host.callFrameTickTimer) {
    clearInterval(host.callFrameTickTimer);
    host.callFrameTickTimer = null;
  }
}

function tick(host: HostState): void {
  if (needsTicks(host)) deliverRendererEvent(host, "call-frame-tick", { timestamp: performance.now() }, "main");
  else syncCallFrameTicker(host);
}

function needsTicks(host: HostState): boolean {
  return isAlive(host.mainWindow) && isShown(host.miniWindow) && host.lastKnownCallPresence?.joined === true;
}
