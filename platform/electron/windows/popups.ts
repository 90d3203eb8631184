import { chromium, type Target } from "../chromium/chromium.ts";
import { unlessGone } from "../chromium/devTools.ts";
import { BrowserWindow } from "./BrowserWindow.ts";
import { findPage, refusedPopups } from "./openWindows.ts";

/** Makes a window that a page has opened one of the host's, or closes it before it loads anything. */
export function adoptPopup(target: Target, openerId: string): void {
  const opener = findPage((page) => page.hasFrame(openerId));
  const allowed = opener?.takeAllowedPopup();
  if (!opener || !allowed) {
    refusedPopups.add(target.id);
    chromium.closeWindow(target);
    // The opener may stand still together with its popup.
    return void target.page.send("Runtime.runIfWaitingForDebugger").catch(unlessGone);
  }
  const { url, frameName, options } = allowed;
  const webPreferences = { ...options.webPreferences, partition: opener.session.partition };
  const window = new BrowserWindow({ ...options, webPreferences }, target);
  window.webContents.expectNavigation();
  const closeWithOpener = () => window.destroy();
  opener.once("destroyed", closeWithOpener);
  window.once("closed", () => opener.off("destroyed", closeWithOpener));
  opener.emit("did-create-window", window, { url, frameName });
}
