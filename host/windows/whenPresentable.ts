import type { BrowserWindow } from "electron";

/** Calls `present` once: at the first paint, or when the page has loaded. Under Wayland a hidden window may never paint. */
export function whenPresentable(window: BrowserWindow, present: () => void): void {
  let presented = false;
  const presentOnce = () => {
    if (presented) return;
    presented = true;
    present();
  };
  window.once("ready-to-show", presentOnce);
  window.webContents.once("did-finish-load", presentOnce);
}
