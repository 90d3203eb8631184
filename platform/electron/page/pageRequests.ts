import { underTest } from "../mode.ts";
import { toHostUrl } from "../network/addresses.ts";
import type { WebContents } from "../windows/WebContents.ts";
import { ipcMain } from "./ipcMain.ts";
import type { PageRequests } from "./PreloadWorld.ts";

/** All that the preload's world of one page can ask of the host process. */
export function createPageRequests(page: WebContents): PageRequests {
  // Only a top frame has that world.
  const event = () => ({ sender: page, senderFrame: page.mainFrame });
  return {
    invoke: (channel: string, ...values: unknown[]) => ipcMain.invoke(event(), channel, values),
    send: (channel: string, ...values: unknown[]) => ipcMain.emit(channel, event(), ...values),
    sendSync: (channel: string, ...values: unknown[]) => ipcMain.emitAndWait(event(), channel, values),

    mayNavigate: (url: string) => page.mayNavigate(toHostUrl(url)),
    mayOpen: (url: string, frameName: string) => page.mayOpenPopup({ url: toHostUrl(url), frameName }),
    mayCapture: () => page.session.checkPermission(page, "media", page.getURL()),
    permit: (permission: string, mediaTypes: string[]) => permit(page, permission, mediaTypes),

    windowChanged: (focused: boolean) => page.emit("window-changed", focused),
    fullscreenChanged: (entered: boolean) => page.emit(entered ? "enter-html-full-screen" : "leave-html-full-screen"),
    contextMenu: (details: object) => page.emit("context-menu", {}, details),
  };
}

async function permit(page: WebContents, permission: string, mediaTypes: string[]): Promise<boolean> {
  if (!(await page.session.requestPermission(page, permission, permission === "media" ? mediaTypes : undefined)))
    return false;
  // Chromium insists on its own picker, and a person should not have to choose twice.
  if (permission === "display-capture") return !underTest || page.session.requestDisplayMedia();
  for (const type of mediaTypes) await page.grant(type === "video" ? "camera" : "microphone");
  return true;
}
