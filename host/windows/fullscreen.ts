import { app, type BrowserWindow } from "electron";
import type { FullscreenOutcome } from "../../shared/desktop/bridge.ts";
import { sendLifecycleEvent } from "../bridge/events.ts";
import type { HostState } from "../hostState.ts";
import { isAlive, isShown } from "./windowState.ts";

/** Acts on the asking window, or on the main window when that one is gone. */
export function requestFullscreen(
  host: HostState,
  asking: BrowserWindow | null,
  wish: boolean | "toggle",
): FullscreenOutcome {
  const window = isAlive(asking) ? asking : host.mainWindow;
  if (!isAlive(window)) return { ok: false, fullScreen: false };
  setWindowFullscreen(host, window, wish === "toggle" ? !isWindowFullscreen(host, window) : wish);
  return { ok: true, fullScreen: isWindowFullscreen(host, window) };
}

/** The window follows an element of its page into full screen and back, and the client hears of both. */
export function followFullscreen(host: HostState, window: BrowserWindow): void {
  const follow = (fullScreen: boolean) => {
    if (isAlive(window) && window.isFullScreen() !== fullScreen) window.setFullScreen(fullScreen);
  };
  window.webContents.on("enter-html-full-screen", () => follow(true));
  window.webContents.on("leave-html-full-screen", () => follow(false));
  window.on("enter-full-screen", () => sendLifecycleEvent(host, "enter-full-screen"));
  window.on("leave-full-screen", () => {
    if (window === host.mainWindow) restoreMainWindowBoundsAfterFullscreen(host);
    sendLifecycleEvent(host, "leave-full-screen");
  });
}

function isWindowFullscreen(host: HostState, window: BrowserWindow): boolean {
  return window.isFullScreen() || (host.platform === "darwin" && window.isSimpleFullScreen());
}

function setWindowFullscreen(host: HostState, window: BrowserWindow, fullScreen: boolean): void {
  const isMain = window === host.mainWindow;
  if (isMain && fullScreen && !isWindowFullscreen(host, window)) {
    host.mainWindowBeforeFullscreen = { bounds: window.getBounds(), maximized: window.isMaximized() };
  }
  if (host.platform === "darwin") {
    // The simple kind stays on the current desktop instead of sliding to one of its own.
    if (window.isFullScreen()) window.setFullScreen(false);
    window.setSimpleFullScreen(fullScreen);
  } else {
    window.setFullScreen(fullScreen);
  }
  if (isMain && !fullScreen) restoreMainWindowBoundsAfterFullscreen(host);
  focusWindowAfterFullscreenChange(host, window);
}

function restoreMainWindowBoundsAfterFullscreen(host: HostState): void {
  const { mainWindow: window, mainWindowBeforeFullscreen: before } = host;
  if (!before) return;
  host.mainWindowBeforeFullscreen = null;
  setTimeout(() => {
    if (!isAlive(window) || isWindowFullscreen(host, window)) return;
    if (before.maximized) window.maximize();
    else window.setBounds(before.bounds, true);
  }, 250);
}

/** The system drops the keyboard focus at some point of its animation, so it is taken more than once. */
function focusWindowAfterFullscreenChange(host: HostState, window: BrowserWindow): void {
  const focus = () => {
    if (!isShown(window)) return;
    if (host.platform === "darwin") app.focus({ steal: true });
    window.focus();
    if (!window.webContents.isDestroyed()) window.webContents.focus();
  };
  focus();
  for (const delay of [120, 350]) setTimeout(focus, delay).unref();
}
