import { app, Tray } from "electron";
import type { TrayState } from "../../shared/desktop/bridge.ts";
import { messageOf } from "../../shared/untrusted.ts";
import { APP_NAME } from "../appIdentity.ts";
import type { HostState } from "../hostState.ts";
import { showMainWindow } from "../windows/showMainWindow.ts";
import { createTrayIcon } from "./trayIcon.ts";
import { buildTrayMenu } from "./trayMenu.ts";

/** Brings tooltip, menu and badges up to date. A tray that could not be created is tried again here. */
export function refreshTray(host: HostState): void {
  host.tray ??= createTray(host);
  if (!host.tray) return;

  const state = host.lastKnownTrayState;
  const { unreadCount, hasActiveCall } = state;
  host.tray.setToolTip(tooltip(state));
  host.tray.setContextMenu(buildTrayMenu(host));
  if (host.platform === "darwin") {
    host.tray.setTitle("");
    host.log.info("[tray] refreshed icon-only macOS status item", { unreadCount, hasActiveCall });
  }

  // On macOS both set the one Dock badge, so the text goes last.
  app.setBadgeCount(Math.max(0, unreadCount));
  if (host.platform === "darwin") {
    const unreadBadgeText = badgeText(state);
    app.dock?.setBadge(unreadBadgeText);
    host.log.info("[dock] set badge", { unreadBadgeText, unreadCount });
  }
}

function createTray(host: HostState): Tray | null {
  try {
    const tray = new Tray(createTrayIcon(host));
    tray.on("click", () => showMainWindow(host));
    host.log.info("[tray] created tray instance");
    return tray;
  } catch (error) {
    host.log.error("[tray] failed to create tray", { error: messageOf(error) });
    return null;
  }
}

function tooltip({ unreadCount, hasActiveCall }: TrayState): string {
  return `${unreadCount > 0 ? `(${unreadCount}) ` : ""}${APP_NAME}${hasActiveCall ? " · идет звонок" : ""}`;
}

function badgeText({ unreadCount, badgeLabel }: TrayState): string {
  return unreadCount > 0 ? badgeLabel || String(Math.min(unreadCount, 99)) : "";
}
