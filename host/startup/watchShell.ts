import { app, BrowserWindow } from "electron";
import { keepCallInSight } from "../calls/miniWindow.ts";
import { clearRemoteControlContext } from "../control/controlChannels.ts";
import { reportDesktopProcessFailure, reportRendererResponsiveness } from "../crashReports/processFailures.ts";
import type { HostState } from "../hostState.ts";
import { registerEditingContextMenu } from "../windows/editingMenu.ts";
import { createMainWindow } from "../windows/mainWindow.ts";
import { showMainWindow } from "../windows/showMainWindow.ts";
import { showsPage } from "../windows/windowState.ts";
import { handleDeepLink, handleDeepLinkArgument } from "./deepLinks.ts";
import { prepareToQuit } from "./prepareToQuit.ts";

/** Follows the application's life: links, further starts, new windows, lost processes, quitting. */
export function watchShell(host: HostState): void {
  app.on("render-process-gone", (_event, page, { reason, exitCode }) => {
    if (showsPage(host.mainWindow, page)) clearRemoteControlContext(host);
    reportDesktopProcessFailure(host, { eventType: "renderer_gone", processType: "renderer", reason, exitCode });
  });
  app.on("child-process-gone", (_event, { type, reason, exitCode }) => {
    reportDesktopProcessFailure(host, { eventType: "child_process_gone", processType: type, reason, exitCode });
  });
  app.on("browser-window-created", (_event, window) => {
    registerEditingContextMenu(window);
    // Windows ends the application at a shutdown or log-off without "before-quit".
    window.on("session-end", () => prepareToQuit(host));
    // The shell shows no "leave this page?". Unasked, a page could cancel the quit, and an update with it, or keep a
    // sign-in's window open for good. Only a reload of the main window waits for an unsaved form.
    window.webContents.on("will-prevent-unload", (event) => {
      if (host.isQuitting || window !== host.mainWindow) event.preventDefault();
    });
    window.webContents.on("unresponsive", () => reportRendererResponsiveness(host, "renderer_unresponsive"));
    window.webContents.on("responsive", () => reportRendererResponsiveness(host, "renderer_responsive"));
  });

  app.on("second-instance", (_event, argv) => {
    showMainWindow(host);
    handleDeepLinkArgument(host, argv);
  });
  app.on("open-url", (event, url) => {
    event.preventDefault();
    handleDeepLink(host, url);
  });
  app.on("activate", () => {
    // The first activation comes during the start, before the bridge that a window needs is listening.
    if (!host.mainWindow) return;
    if (BrowserWindow.getAllWindows().length === 0) createMainWindow(host);
    else showMainWindow(host);
  });
  app.on("did-resign-active", () => {
    if (app.isHidden()) keepCallInSight(host);
  });

  // Without a listener the shell would quit. The host stays for calls and notifications.
  app.on("window-all-closed", () => {});
  app.on("before-quit", () => prepareToQuit(host));
}
