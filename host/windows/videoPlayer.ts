import type { BrowserWindow, Display } from "electron";
import type { Outcome, VideoPlayerPayload } from "../../shared/desktop/bridge.ts";
import { normalizeVideoPlayerPayload } from "../../shared/desktop/videoPlayerPayload.ts";
import { messageOf } from "../../shared/untrusted.ts";
import { withoutQuery } from "../apiBridge/upstream.ts";
import { isSignedInOrRoom } from "../bridge/senderTrust.ts";
import { syncMiniWindowVisibility } from "../calls/miniWindow.ts";
import type { HostState } from "../hostState.ts";
import { buildRendererUrl } from "../pages/pageAddresses.ts";
import { createClientWindow, displayOf, keepWindowTitle, loadPage } from "./clientWindow.ts";
import { whenPresentable } from "./whenPresentable.ts";
import { isAlive } from "./windowState.ts";

/** Plays a video over the whole display from which the request came. There is one player; a new request reuses it. */
export function openVideoPlayer(host: HostState, request: unknown, source: BrowserWindow | null): Outcome {
  const payload = normalizeVideoPlayerPayload(request);
  if (!payload.url || !isSignedInOrRoom(host)) return { ok: false };
  host.currentVideoPlayerPayload = payload;

  const reference = isAlive(source) ? source : host.mainWindow;
  const display = displayOf(host, reference, "[video-player] failed to resolve source display");
  host.log.info("[video-player] open request", {
    ...describePayload(payload),
    resumeTime: payload.currentTime,
    ...describeDisplay(display),
  });
  const title = payload.filename || "Видео";
  if (isAlive(host.videoPlayerWindow)) reusePlayer(host, host.videoPlayerWindow, display, title);
  else createVideoPlayerWindow(host, display, title);
  return { ok: true };
}

export function getVideoPlayerPayload(host: HostState): VideoPlayerPayload {
  host.log.info("[video-player] payload requested", describePayload(host.currentVideoPlayerPayload));
  return host.currentVideoPlayerPayload;
}

export function discardVideoPlayer(host: HostState): void {
  host.currentVideoPlayerPayload = normalizeVideoPlayerPayload();
  if (isAlive(host.videoPlayerWindow)) host.videoPlayerWindow.destroy();
}

function createVideoPlayerWindow(host: HostState, display: Display, title: string): void {
  const window = createClientWindow(host, "[renderer:video-player]", {
    ...display.bounds,
    minWidth: 720,
    minHeight: 480,
    frame: false,
    titleBarStyle: "hidden",
    fullscreen: true,
    title,
    backgroundColor: "#000000",
  });
  host.videoPlayerWindow = window;
  const logMetrics = (reason: string) => logVideoPlayerWindowMetrics(host, window, display, reason);

  keepWindowTitle(window);
  whenPresentable(window, () => {
    present(host, window);
    logMetrics("ready-to-show");
  });
  window.on("enter-full-screen", () => logMetrics("enter-full-screen"));
  window.on("resize", () => logMetrics("resize"));
  window.on("closed", () => {
    if (host.videoPlayerWindow === window) host.videoPlayerWindow = null;
    syncMiniWindowVisibility(host);
  });
  window.webContents.on("did-finish-load", () => {
    normalizeVideoPlayerZoom(host, window);
    logMetrics("did-finish-load");
  });
  window.webContents.on("zoom-changed", () => setImmediate(() => normalizeVideoPlayerZoom(host, window)));
  loadPlayerPage(host, window);
}

function reusePlayer(host: HostState, window: BrowserWindow, display: Display, title: string): void {
  window.setTitle(title);
  loadPlayerPage(host, window);
  present(host, window);
  // A player that is in full screen stays on its display.
  if (!window.isFullScreen()) {
    window.setBounds(display.bounds, false);
    window.setFullScreen(true);
  }
  logVideoPlayerWindowMetrics(host, window, display, "reused");
}

function loadPlayerPage(host: HostState, window: BrowserWindow): void {
  loadPage(host, window, buildRendererUrl(host, { desktopVideoPlayer: "1" }));
}

function present(host: HostState, window: BrowserWindow): void {
  normalizeVideoPlayerZoom(host, window);
  window.show();
  window.focus();
  syncMiniWindowVisibility(host);
}

function normalizeVideoPlayerZoom(host: HostState, window: BrowserWindow): void {
  if (!isAlive(window)) return;
  const attempt = async (warning: string, step: () => unknown) => {
    try {
      await step();
    } catch (error) {
      host.log.warn(warning, { error: messageOf(error) });
    }
  };
  void attempt("[video-player] failed to reset zoom factor", () => window.webContents.setZoomFactor(1));
  void attempt("[video-player] failed to lock visual zoom", () => window.webContents.setVisualZoomLevelLimits(1, 1));
}

function logVideoPlayerWindowMetrics(host: HostState, window: BrowserWindow, display: Display, reason: string): void {
  if (!isAlive(window)) return;
  host.log.info("[video-player] window metrics", {
    reason,
    fullScreen: window.isFullScreen(),
    bounds: window.getBounds(),
    contentBounds: window.getContentBounds(),
    zoomFactor: window.webContents.isDestroyed() ? 1 : window.webContents.getZoomFactor(),
    ...describeDisplay(display),
    displayWorkArea: display.workArea,
    displayRotation: display.rotation,
  });
}

function describePayload({ url, filename }: VideoPlayerPayload) {
  return { hasUrl: url !== "", urlPreview: withoutQuery(url).slice(0, 220), filenameLength: filename.length };
}

function describeDisplay({ id, bounds, scaleFactor }: Display) {
  return { displayId: id, displayBounds: bounds, displayScaleFactor: scaleFactor };
}
