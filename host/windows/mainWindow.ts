import { app, type BrowserWindow } from "electron";
import { deliverRendererEvent, sendLifecycleEvent } from "../bridge/events.ts";
import { deliverCallPresence } from "../calls/callPresence.ts";
import { deliverMiniWindowState, syncMiniWindowVisibility } from "../calls/miniWindow.ts";
import { clearScreenShareRecovery } from "../capture/shareRecovery.ts";
import { clearRemoteControlContext } from "../control/controlChannels.ts";
import type { HostState } from "../hostState.ts";
import { getRendererUrl } from "../pages/pageAddresses.ts";
import { deliverPendingDeepLinks } from "../startup/deepLinks.ts";
import { findAppIcon } from "./appIcon.ts";
import { createClientWindow, loadPage } from "./clientWindow.ts";
import { configureComposerMenu } from "./editingMenu.ts";
import { followFullscreen } from "./fullscreen.ts";
import { keepPlace } from "./keepPlace.ts";
import { takeSeat } from "./sideBySide.ts";
import { whenPresentable } from "./whenPresentable.ts";
import { isAlive } from "./windowState.ts";

const RELOAD_DELAY_MS = 250;
const MAX_RELOADS_PER_MINUTE = 3;

export function createMainWindow(host: HostState): void {
  const { roomModeActive } = host.profile;
  const window = createClientWindow(host, "[renderer:main]", {
    width: 1480,
    height: 960,
    title: host.settings.APP_WINDOW_TITLE,
    icon: findAppIcon(host.appDir),
    backgroundColor: "#111827",
    webPreferences: {
      spellcheck: true,
      ...(roomModeActive && { autoplayPolicy: "no-user-gesture-required" }),
    },
  });
  host.mainWindow = window;

  configureComposerMenu(window, host.platform);
  followFullscreen(host, window);
  followVisibility(host, window);
  followPage(host, window);
  // A room device ends and reloads the page on purpose.
  if (!roomModeActive) reloadAfterCrash(host, window);

  loadPage(host, window, getRendererUrl(host));
  if (host.settings.DEV_SERVER_URL && host.settings.DESKTOP_OPEN_DEVTOOLS)
    window.webContents.openDevTools({ mode: "detach" });
}

function followVisibility(host: HostState, window: BrowserWindow): void {
  whenPresentable(window, () => {
    if (!host.profile.roomModeActive) keepPlace(host, window);
    takeSeat(window, host.settings.SEAT);
    window.show();
    window.focus();
  });
  window.on("close", (event) => {
    if (host.profile.roomModeActive) {
      host.roomDeviceHost?.close();
      return app.quit();
    }
    if (host.isQuitting) return;
    event.preventDefault();
    hideIntoTray(host, window);
  });
  window.on("focus", () => sendLifecycleEvent(host, "focus"));
  window.on("blur", () => sendLifecycleEvent(host, "blur"));
  window.on("show", () => sendLifecycleEvent(host, "show"));
  window.on("hide", () => {
    syncMiniWindowVisibility(host);
    sendLifecycleEvent(host, "hide");
  });
  window.on("minimize", () => {
    syncMiniWindowVisibility(host);
    sendLifecycleEvent(host, "minimize");
  });
}

function hideIntoTray(host: HostState, window: BrowserWindow): void {
  // On macOS a window that hides in full screen leaves its desktop behind, black.
  if (host.platform === "darwin" && window.isFullScreen()) {
    window.once("leave-full-screen", hide);
    window.setFullScreen(false);
  } else {
    hide();
  }

  function hide(): void {
    window.hide();
    syncMiniWindowVisibility(host);
    sendLifecycleEvent(host, "window-hidden");
  }
}

function followPage(host: HostState, { webContents: page }: BrowserWindow): void {
  page.on("did-finish-load", () => {
    deliverPendingDeepLinks(host);
    deliverRendererEvent(host, "updater", host.updaterState, "main");
    deliverCallPresence(host);
    deliverMiniWindowState(host);
  });
  page.on("did-start-navigation", ({ isMainFrame, isSameDocument }) => {
    if (!isMainFrame || isSameDocument) return;
    // The document that told of the call and the shared screen is going.
    clearRemoteControlContext(host);
    clearScreenShareRecovery(host);
  });
  // A page also counts as loading while one of its frames does, and a link may have come just then.
  page.on("did-stop-loading", () => {
    if (!page.isCrashed()) deliverPendingDeepLinks(host);
  });
}

/** A dead page receives no messages and no calls. One that keeps dying is left alone; the menu can reload it. */
function reloadAfterCrash(host: HostState, window: BrowserWindow): void {
  let reloads: number[] = [];
  window.webContents.on("render-process-gone", (_event, { reason }) => {
    reloads = reloads.filter((time) => Date.now() - time < 60_000);
    if (reason === "clean-exit" || reloads.length >= MAX_RELOADS_PER_MINUTE) return;
    reloads.push(Date.now());
    host.log.warn("[desktop] reloading the main window", { reason, attempt: reloads.length });
    setTimeout(() => {
      if (isAlive(window) && !host.isQuitting) loadPage(host, window, getRendererUrl(host));
    }, RELOAD_DELAY_MS).unref();
  });
}
