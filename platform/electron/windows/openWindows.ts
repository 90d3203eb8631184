import type { BrowserWindow } from "./BrowserWindow.ts";
import type { WebContents } from "./WebContents.ts";

/** The oldest first. */
export const openWindows = new Set<BrowserWindow>();

export function findPage(matches: (page: WebContents) => boolean): WebContents | undefined {
  return [...openWindows].map((window) => window.webContents).find(matches);
}
