import { app, type BrowserWindow, type WebContents } from "electron";
import type { CallPresence } from "../../shared/desktop/callPresence.ts";
import { asRecord, isOneOf } from "../../shared/untrusted.ts";
import { deliverRendererEvent } from "../bridge/events.ts";
import type { HostState } from "../hostState.ts";
import { buildRendererUrl } from "../pages/pageAddresses.ts";
import { createClientWindow, displayOf, keepWindowTitle } from "../windows/clientWindow.ts";
import { followFullscreen } from "../windows/fullscreen.ts";
import { showMainWindow } from "../windows/showMainWindow.ts";
import { isAlive, isOutOfSight, isShown, showsPage } from "../windows/windowState.ts";
import { syncCallFrameTicker } from "./callFrameTicker.ts";
import { deliverCallPresence } from "./callPresence.ts";
import { manageMiniWindow, MINI_WINDOW_PARTITION } from "./miniWindowLifecycle.ts";
import {
  applyMiniWindowLayout,
  floatAboveEverything,
  getBottomRightWindowPosition,
  MINI_WINDOW_DEFAULT_SIZE,
  MINI_WINDOW_SIZE_LIMITS,
} from "./miniWindowPlacement.ts";

interface ShowOptions {
  /** Keeps the window shown beside a visible main window. */
  pin?: boolean;
  hideMain?: boolean;
  /** False when the keyboard has to stay where it is: in another application, or in the chat that the user turned to. */
  focus?: boolean;
}

/**
 * The compact window shows a call while the main window is out of sight.
 * Showing the main window does not run these rules: the client hides the compact one when it returns to the call.
 * `presenceBefore` is that of a call which is over now.
 */
export function syncMiniWindowVisibility(host: HostState, presenceBefore: CallPresence | null = null): void {
  // Windows that close one after another must not bring up a new one.
  if (host.isQuitting) return;
  if (isShown(host.videoPlayerWindow)) {
    dismissMiniWindow(host);
  } else if (!host.lastKnownCallPresence) {
    const wasOnlyWindow = isShown(host.miniWindow) && isOutOfSight(host.mainWindow);
    dismissMiniWindow(host);
    host.miniWindowLifecycle?.retire();
    // Whoever was called in vain had the main window away before that.
    if (wasOnlyWindow && !presenceBefore?.incoming) showMainWindow(host);
  } else if (host.miniWindowPinned || isOutOfSight(host.mainWindow)) {
    showMiniWindow(host, { focus: false });
  } else {
    hideMiniWindow(host);
  }
}

export function showMiniWindow(host: HostState, { pin, hideMain, focus }: ShowOptions): void {
  const window = isAlive(host.miniWindow) ? host.miniWindow : createMiniWindow(host);
  const wasVisible = window.isVisible();
  if (pin) host.miniWindowPinned = true;
  if (hideMain && isAlive(host.mainWindow)) host.mainWindow.hide();
  if (!wasVisible || focus !== false) raise(window, focus ?? !wasVisible);
  announce(host);
}

export function setMiniWindowVisible(host: HostState, page: WebContents, request: unknown): void {
  const { visible, pin, hideMain } = asRecord(request);
  if (visible) {
    return showMiniWindow(host, {
      pin: Boolean(pin),
      hideMain: Boolean(hideMain),
      focus: hideMain ? undefined : false,
    });
  }
  const wasOnlyWindow = showsPage(host.miniWindow, page) && isOutOfSight(host.mainWindow);
  dismissMiniWindow(host);
  if (wasOnlyWindow) showMainWindow(host);
}

export function setMiniWindowLayout(host: HostState, request: unknown): void {
  const isKnownMode = isOneOf(["gallery", "strip2", "strip4"], asRecord(request).fullscreenShareMode);
  if (isKnownMode && isAlive(host.miniWindow)) applyMiniWindowLayout(host.miniWindow);
}

/** Hiding the application on macOS hides the compact window with it. During a call only the main window should go. */
export function keepCallInSight(host: HostState): void {
  if (!host.lastKnownCallPresence) return;
  setImmediate(() => {
    if (!host.lastKnownCallPresence) return;
    app.show();
    showMiniWindow(host, { hideMain: true, focus: false });
  });
}

export function deliverMiniWindowState(host: HostState): void {
  deliverRendererEvent(host, "mini-window", { visible: isShown(host.miniWindow), pinned: host.miniWindowPinned });
}

function announce(host: HostState): void {
  deliverMiniWindowState(host);
  syncCallFrameTicker(host);
}

function hideMiniWindow(host: HostState): void {
  if (!isAlive(host.miniWindow)) return syncCallFrameTicker(host);
  host.miniWindow.hide();
  announce(host);
}

function dismissMiniWindow(host: HostState): void {
  host.miniWindowPinned = false;
  hideMiniWindow(host);
}

function raise(window: BrowserWindow, takeFocus: boolean): void {
  applyMiniWindowLayout(window);
  floatAboveEverything(window);
  if (takeFocus) {
    window.show();
    window.focus();
  } else {
    window.showInactive();
  }
  window.moveTop();
  // Window managers reset level and size while they map the window.
  setTimeout(() => {
    if (!isShown(window)) return;
    window.setAlwaysOnTop(true, "screen-saver");
    window.moveTop();
    applyMiniWindowLayout(window);
  }, 300).unref();
}

function createMiniWindow(host: HostState): BrowserWindow {
  const { workArea } = displayOf(host, host.mainWindow, "[mini-window] failed to resolve main window display");
  const window = createClientWindow(host, "[renderer:mini]", {
    ...getBottomRightWindowPosition(workArea, MINI_WINDOW_DEFAULT_SIZE),
    ...MINI_WINDOW_DEFAULT_SIZE,
    ...MINI_WINDOW_SIZE_LIMITS,
    ...(host.platform === "darwin" && { type: "panel" }),
    frame: false,
    resizable: true,
    maximizable: false,
    minimizable: false,
    fullscreenable: true,
    skipTaskbar: true,
    focusable: true,
    alwaysOnTop: true,
    title: "",
    backgroundColor: "#0f172a",
    webPreferences: { partition: MINI_WINDOW_PARTITION },
  });
  host.miniWindow = window;
  floatAboveEverything(window);
  keepWindowTitle(window);
  followFullscreen(host, window);
  followMiniWindow(host, window);

  host.miniWindowLifecycle = manageMiniWindow(window, {
    load: () => window.loadURL(buildRendererUrl(host, { desktopMiniCall: "1" })),
    hasActiveCall: () => host.lastKnownCallPresence !== null,
    isQuitting: () => host.isQuitting,
    onUnavailable() {
      host.miniWindowPinned = false;
      showMainWindow(host);
    },
    log: host.log,
  });
  host.miniWindowLifecycle.load();
  return window;
}

function followMiniWindow(host: HostState, window: BrowserWindow): void {
  window.on("close", (event) => {
    if (host.isQuitting) return;
    event.preventDefault();
    dismissMiniWindow(host);
  });
  window.on("show", () => announce(host));
  window.on("hide", () => announce(host));
  window.on("closed", () => {
    if (host.miniWindow !== window) return;
    host.miniWindow = null;
    host.miniWindowLifecycle = null;
    host.miniWindowPinned = false;
    announce(host);
  });
  window.webContents.on("did-finish-load", () => {
    deliverCallPresence(host);
    deliverMiniWindowState(host);
    deliverRendererEvent(host, "updater", host.updaterState, "mini");
  });
}
