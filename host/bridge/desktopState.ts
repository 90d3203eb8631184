/*
 * Puts together the snapshot of the host that a window asks for. Most of it is the same for every
 * page, but the mini mode and the pending links depend on which window shows the asking page.
 */
import type { WebContents } from "electron";
import type { DesktopState } from "../../shared/desktop/bridge.ts";
import { describeCrashReporting } from "../crashReports/crashReporting.ts";
import type { HostState } from "../hostState.ts";
import { isLifecycleTelemetryEnabled } from "../telemetry/lifecycleTelemetry.ts";
import { isShown, showsPage } from "../windows/windowState.ts";

/**
 * Not a pure read: a call for the main window empties the list of pending links, so a second call
 * returns none of them again.
 */
export function takeDesktopState(host: HostState, page: WebContents): DesktopState {
  return {
    platform: host.platform,
    isPackaged: host.isPackaged,
    version: host.version,
    updater: host.updaterState,
    // Only the main window opens links; any other reader would lose them.
    pendingDeepLinks: showsPage(host.mainWindow, page) ? host.pendingDeepLinks.splice(0) : [],
    callPresence: host.lastKnownCallPresence,
    unreadCount: host.lastKnownTrayState.unreadCount,
    miniMode: showsPage(host.miniWindow, page),
    miniWindowVisible: isShown(host.miniWindow),
    mainWindowVisible: isShown(host.mainWindow),
    crashReporting: describeCrashReporting(host),
    lifecycleTelemetryEnabled: isLifecycleTelemetryEnabled(host),
  };
}
