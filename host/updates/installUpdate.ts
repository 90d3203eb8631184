import { app, BrowserWindow } from "electron";
import type { Outcome } from "../../shared/desktop/bridge.ts";
import { messageOf } from "../../shared/untrusted.ts";
import { syncMiniWindowVisibility } from "../calls/miniWindow.ts";
import type { HostState } from "../hostState.ts";
import { prepareToQuit, resume } from "../startup/prepareToQuit.ts";
import { isAlive } from "../windows/windowState.ts";

export function quitAndInstallUpdate(host: HostState): Outcome {
  host.log.info("[updater] quit and install requested");
  // Without an installer nothing would start the application again, and on macOS it would stay up without its bridge.
  if (!host.updaterState.readyToRestart) return { ok: false };
  // On macOS nothing ends the process but the installer, and it may fail.
  if (host.platform === "darwin") host.recoverFromFailedInstall ??= planRecovery(host);
  prepareForUpdateInstallQuit(host);
  host.updateClient?.quitAndInstall();
  scheduleUpdateInstallQuitFallback(host);
  return { ok: true };
}

function prepareForUpdateInstallQuit(host: HostState): void {
  prepareToQuit(host);
  if (host.platform === "win32") closeAllWindowsForUpdateInstall(host);
}

/** The installer cannot replace files that an open window holds. */
function closeAllWindowsForUpdateInstall(host: HostState): void {
  const attempt = (warning: string, window: BrowserWindow, step: () => void) => {
    try {
      if (isAlive(window)) step();
    } catch (error) {
      host.log.warn(warning, { error: messageOf(error) });
    }
  };
  for (const window of BrowserWindow.getAllWindows()) {
    attempt("[updater] failed to close window before install", window, () =>
      window.removeAllListeners("close").close(),
    );
    attempt("[updater] failed to destroy window before install", window, () => window.destroy());
  }
}

function scheduleUpdateInstallQuitFallback(host: HostState): void {
  if (host.platform === "darwin") return host.log.info("[updater] restart is left to the platform's installer");
  setTimeout(() => {
    host.log.info("[updater] forcing app shutdown for install");
    prepareToQuit(host);
    closeAllWindowsForUpdateInstall(host);
    app.quit();
  }, 1000).unref();
  setTimeout(() => {
    host.log.warn("[updater] app still running after install request");
    app.exit(0);
  }, 3500).unref();
}

function planRecovery(host: HostState): () => void {
  return async () => {
    host.recoverFromFailedInstall = null;
    try {
      await resume(host);
    } catch (error) {
      host.log.error("[updater] failed to reopen local bridge after install", { error: messageOf(error) });
    }
    // Its lifecycle is over; a call that goes on gets a new window.
    if (isAlive(host.miniWindow)) host.miniWindow.destroy();
    syncMiniWindowVisibility(host);
  };
}
