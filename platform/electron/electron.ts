// What the host gets for "electron" when it runs on plain Node.js, with an installed Chromium for its windows.
import { app } from "./app/app.ts";
import { chromium } from "./chromium/chromium.ts";
import { recordUncaught } from "./desktop/records.ts";
import { underTest } from "./mode.ts";
import { serveControlChannel } from "./testing/controls.ts";
import { adoptPopup } from "./windows/popups.ts";

export { app };
export { clipboard, ClipboardItem } from "./desktop/clipboard.ts";
export { dialog } from "./desktop/dialog.ts";
export { globalShortcut } from "./desktop/globalShortcut.ts";
export { Menu } from "./desktop/Menu.ts";
export { nativeImage } from "./desktop/nativeImage.ts";
export { Notification } from "./desktop/Notification.ts";
export { safeStorage } from "./desktop/safeStorage.ts";
export { shell } from "./desktop/shell.ts";
export { desktopCapturer, powerMonitor, systemPreferences } from "./desktop/system.ts";
export { Tray } from "./desktop/Tray.ts";
export { protocol } from "./network/addresses.ts";
export { session } from "./network/session.ts";
export { ipcMain } from "./page/ipcMain.ts";
export { BrowserWindow } from "./windows/BrowserWindow.ts";
export { screen } from "./windows/screen.ts";

chromium.on("popup", adoptPopup);
chromium.on("gone", (failure) => {
  if (!failure) return app.quit();
  console.error(`Chromium has failed:\n${failure}`);
  app.exit(1);
});

// "disconnect" is the end of whoever started the host, or their wish that it end too.
for (const ending of ["SIGINT", "SIGTERM", "SIGHUP", "disconnect"]) process.on(ending, () => app.quit());

// The real shell reports such an error and goes on.
process.on("uncaughtException", (error) => {
  console.error(error);
  recordUncaught(error.stack ?? String(error));
});

if (underTest) serveControlChannel();
