import type { BrowserWindow } from "./BrowserWindow.ts";
import type { WebContents } from "./WebContents.ts";

/** The oldest first. */
export const openWindows = new Set<BrowserWindow>();

/** What these popups ask for while Chromium closes them must not leave. */
export const refusedPopups = new Set<string>();

export function findPage(matches: (page: WebContents) => boolean): WebContents | undefined {
  return [...openWindows].map((window) => window.webContents).find(matches);
}
