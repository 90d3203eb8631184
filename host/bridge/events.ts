/*
 * Sends events to the windows of the host, all through one channel and wrapped with their name,
 * which the page's bridge then hands to its subscribers.
 */
import type { BrowserWindow } from "electron";
import type { DesktopEventName, DesktopEventPayloads, LifecycleKind } from "../../shared/desktop/bridge.ts";
import type { HostState } from "../hostState.ts";
import { isAlive } from "../windows/windowState.ts";
import { EVENT_CHANNEL } from "./channels.ts";

type Recipient = "main" | "mini" | "video" | "all";

/** Nothing is queued: a window that is missing or crashed asks for the state when it loads. */
export function deliverRendererEvent<Name extends DesktopEventName>(
  host: HostState,
  channel: Name,
  payload: DesktopEventPayloads[Name],
  target: Recipient = "all",
): void {
  const windows = { main: host.mainWindow, mini: host.miniWindow, video: host.videoPlayerWindow };
  // The windows may be null here; the sender below skips those.
  for (const window of target === "all" ? Object.values(windows) : [windows[target]]) {
    sendDesktopEvent(window, { channel, payload });
  }
}

export function sendLifecycleEvent(host: HostState, kind: LifecycleKind): void {
  deliverRendererEvent(host, "lifecycle", { kind });
}

function sendDesktopEvent(window: BrowserWindow | null, event: object): void {
  // The order matters: a destroyed window must not be asked for its page, and a live window can
  // still hold a page that has crashed.
  const page = isAlive(window) ? window.webContents : null;
  if (page && !page.isDestroyed() && !page.isCrashed()) page.send(EVENT_CHANNEL, event);
}
