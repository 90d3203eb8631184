import { app, dialog } from "electron";
import { join } from "node:path";
import { trustedAccountSender } from "../bridge/senderTrust.ts";
import type { HostState } from "../hostState.ts";
import { isAlive } from "../windows/windowState.ts";
import type { OfficeSaveSurroundings } from "./officeSaves.ts";

export function officeSaveSurroundings(host: HostState): OfficeSaveSurroundings {
  return {
    platform: host.platform,
    readSession: (event) => (trustedAccountSender(host, event) ? host.sessionStore.read() : null),
    async choosePath(name) {
      if (!isAlive(host.mainWindow)) return null;
      const defaultPath = join(app.getPath("downloads"), name);
      const { canceled, filePath } = await dialog.showSaveDialog(host.mainWindow, { defaultPath });
      return canceled ? null : filePath;
    },
  };
}
