import type { BrowserWindow, WebContents } from "electron";

/** Nearly every method of a destroyed window throws. */
export function isAlive(window: BrowserWindow | null): window is BrowserWindow {
  return window !== null && !window.isDestroyed();
}

export function isShown(window: BrowserWindow | null): boolean {
  return isAlive(window) && window.isVisible();
}

/** Not every system counts a minimised window as invisible. */
export function isOutOfSight(window: BrowserWindow | null): boolean {
  return isAlive(window) && (!window.isVisible() || window.isMinimized());
}

export function showsPage(window: BrowserWindow | null, page: WebContents): boolean {
  return isAlive(window) && window.webContents === page;
}
