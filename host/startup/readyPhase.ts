import { app, powerMonitor, session } from "electron";
import { getBridgeDiagnostics } from "../apiBridge/bridgeActivity.ts";
import { ensureLocalApiBridgeServer } from "../apiBridge/localApiBridge.ts";
import { sendLifecycleEvent } from "../bridge/events.ts";
import { registerIpc } from "../bridge/registerIpc.ts";
import { MINI_WINDOW_PARTITION } from "../calls/miniWindowLifecycle.ts";
import { configureMediaPermissions } from "../capture/permissions.ts";
import { configureScreenCapture } from "../capture/screenCapture.ts";
import { setUpRemoteControl } from "../control/setUpRemoteControl.ts";
import { saveIntoDownloads } from "../files/downloads.ts";
import type { HostState } from "../hostState.ts";
import { registerRendererProtocol } from "../pages/pageScheme.ts";
import { pageSessions } from "../pages/pageSessions.ts";
import { configureAssetAccess, configureDesktopCors } from "../pages/requestHooks.ts";
import { initializeRoomDevice, startRoomDevice } from "../rooms/initializeRoomDevice.ts";
import type { ShellServices } from "../services/services.ts";
import { createAppMenu } from "../tray/appMenu.ts";
import { refreshTray } from "../tray/tray.ts";
import { checkForUpdates, configureUpdater, scheduleUpdateChecks } from "../updates/updater.ts";
import { createMainWindow } from "../windows/mainWindow.ts";
import { configureHostNetwork } from "./hostNetwork.ts";
import { watchNetwork } from "./watchNetwork.ts";

export async function runReadyPhase(host: HostState, services: ShellServices): Promise<void> {
  const reconnect = () => sendLifecycleEvent(host, "resume");
  powerMonitor.on("resume", reconnect);
  watchNetwork(reconnect);
  if (host.settings.PERFORMANCE_DIAGNOSTICS) samplePerformance(host);

  configureHostNetwork();
  // A window learns the bridge's address when it is created, and expects its channels to be there.
  await ensureLocalApiBridgeServer(host);
  configureSessions(host);
  await initializeRoomDevice(host);
  createAppMenu(host);
  registerIpc(host);
  createMainWindow(host);
  startRoomDevice(host);
  setUpRemoteControl(host);

  refreshTray(host);
  configureUpdater(host, services);
  void checkForUpdates(host, "startup");
  scheduleUpdateChecks(host);
}

function configureSessions(host: HostState): void {
  // A session without permission handlers grants everything, so the compact window's gets them too.
  for (const pageSession of pageSessions()) {
    registerRendererProtocol(host, pageSession.protocol);
    configureMediaPermissions(host, pageSession);
  }
  configureDesktopCors(host, session.defaultSession);
  configureAssetAccess(host, session.fromPartition(MINI_WINDOW_PARTITION));
  configureScreenCapture(host, session.defaultSession);
  saveIntoDownloads(host, session.defaultSession);
}

function samplePerformance(host: HostState): void {
  const sample = () =>
    host.log.info("[desktop-performance]", {
      bridge: getBridgeDiagnostics(host.bridgeActivity),
      memory: process.memoryUsage(),
      processes: app.getAppMetrics().map(({ pid, type, cpu, memory }) => ({ pid, type, cpu, memory })),
    });
  sample();
  const timer = setInterval(sample, 60_000).unref();
  app.on("will-quit", () => clearInterval(timer));
}
