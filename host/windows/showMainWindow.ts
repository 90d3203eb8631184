import { app } from "electron";
import { syncCallFrameTicker } from "../calls/callFrameTicker.ts";
import type { HostState } from "../hostState.ts";
import { isAlive } from "./windowState.ts";

export function showMainWindow(host: HostState): void {
  const window = host.mainWindow;
  if (!isAlive(window)) return;

  const reveal = () => {
    if (!isAlive(window) || window !== host.mainWindow) return;
    if (host.platform === "darwin") app.show();
    if (window.isMinimized()) window.restore();
    window.show();
    window.moveTop();
    window.focus();
    if (host.platform === "darwin") app.focus({ steal: true });
    syncCallFrameTicker(host);
  };
  reveal();
  // Once more, because a closing menu or notification hands the focus back to where it was.
  setTimeout(reveal, 120);
}
