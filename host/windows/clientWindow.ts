import { BrowserWindow, type BrowserWindowConstructorOptions, type Display, screen } from "electron";
import { asRecord, messageOf } from "../../shared/untrusted.ts";
import { handleRendererConsole } from "../crashReports/rendererConsole.ts";
import type { HostState } from "../hostState.ts";
import { configureExternalNavigation } from "../pages/navigationPolicy.ts";
import { clientWebPreferences } from "./webPreferences.ts";
import { isAlive } from "./windowState.ts";

type ConsoleScope = "[renderer:main]" | "[renderer:mini]" | "[renderer:video-player]";

/** A hidden window with the bridge and, since it has the bridge, with the navigation policy. */
export function createClientWindow(
  host: HostState,
  scope: ConsoleScope,
  options: BrowserWindowConstructorOptions,
): BrowserWindow {
  const window = new BrowserWindow({
    show: false,
    autoHideMenuBar: true,
    ...options,
    webPreferences: { ...clientWebPreferences(host), ...options.webPreferences },
  });
  configureExternalNavigation(host, window.webContents);
  window.webContents.on("console-message", ({ level, message, lineNumber, sourceId }) => {
    handleRendererConsole(host, scope, { level, message, line: lineNumber, sourceId });
  });
  return window;
}

export function loadPage(host: HostState, window: BrowserWindow, url: string): void {
  window.loadURL(url).catch((error: unknown) => {
    const code = asRecord(error).code ?? messageOf(error);
    host.log.warn("[desktop] page did not load", { code });
  });
}

/** Otherwise the page's own title replaces the one that the window was given. */
export function keepWindowTitle(window: BrowserWindow): void {
  window.on("page-title-updated", (event) => event.preventDefault());
}

/** The display that holds most of the window, else the primary one. */
export function displayOf(host: HostState, window: BrowserWindow | null, warning: string): Display {
  try {
    if (isAlive(window)) return screen.getDisplayMatching(window.getBounds());
  } catch (error) {
    host.log.warn(warning, { error: messageOf(error) });
  }
  return screen.getPrimaryDisplay();
}
