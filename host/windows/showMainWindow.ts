import { app, type Rectangle, screen } from "electron";
import { syncCallFrameTicker } from "../calls/callFrameTicker.ts";
import type { HostState } from "../hostState.ts";
import { putInSight } from "./keepPlace.ts";
import { isAlive } from "./windowState.ts";

export function showMainWindow(host: HostState): void {
  const window = host.mainWindow;
  if (!isAlive(window)) return;

  const reveal = () => {
    if (!isAlive(window) || window !== host.mainWindow) return;
    if (host.platform === "darwin") app.show();
    if (window.isMinimized()) window.restore();
    if (isOutOfSight(window.getBounds())) putInSight(window, window.getBounds());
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

/** Windows leaves a hidden window where it was, even when that display has gone since. */
function isOutOfSight(bounds: Rectangle): boolean {
  const { x, y, width, height } = screen.getDisplayMatching(bounds).workArea;
  const isBeside = bounds.x >= x + width || bounds.x + bounds.width <= x;
  return isBeside || bounds.y >= y + height || bounds.y + bounds.height <= y;
}
