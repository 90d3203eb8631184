import type { UpdaterState } from "../../shared/desktop/bridge.ts";
import { deliverRendererEvent } from "../bridge/events.ts";
import type { HostState } from "../hostState.ts";
import type { ShellServices } from "../services/services.ts";
import { describeReport, nextUpdaterState, type UpdaterStep } from "./updaterState.ts";

export function configureUpdater(host: HostState, services: ShellServices): void {
  if (host.settings.DESKTOP_UPDATES_DISABLED) {
    return publishUpdaterState(host, { status: "idle", message: "Updates are disabled for this appliance build." });
  }
  host.updateClient = services.openUpdateClient({
    allowPrerelease: host.settings.UPDATE_ALLOW_PRERELEASE,
    log: host.log,
    onReport(report) {
      publishUpdaterState(host, describeReport(report));
      if (report.kind === "error") host.recoverFromFailedInstall?.();
    },
  });
}

/** Never rejects. The update client's reports arrive meanwhile, so the result is whatever state holds at the end. */
export async function checkForUpdates(
  host: HostState,
  reason: "startup" | "interval" | "manual",
): Promise<UpdaterState> {
  if (!host.updateClient) {
    publishUpdaterState(host, { status: "idle", message: `Updater disabled for this appliance build (${reason}).` });
  } else if (!host.isPackaged && !host.settings.UPDATE_WHEN_UNPACKAGED) {
    publishUpdaterState(host, { status: "idle", message: `Updater skipped in development (${reason}).` });
  } else {
    publishUpdaterState(host, { status: "checking", message: `Checking for updates (${reason})…` });
    await host.updateClient.check().catch((error: unknown) => {
      const message = error instanceof Error ? error.message : "Update check failed.";
      publishUpdaterState(host, { status: "error", message });
    });
  }
  return host.updaterState;
}

export function scheduleUpdateChecks(host: HostState): void {
  if (host.settings.DESKTOP_UPDATES_DISABLED) return;
  setInterval(() => {
    // A check starts from nothing, and would take away the button that installs what has been downloaded.
    if (!host.updaterState.readyToRestart) void checkForUpdates(host, "interval");
  }, host.settings.UPDATE_INTERVAL_MS).unref();
}

function publishUpdaterState(host: HostState, step: UpdaterStep): void {
  host.updaterState = nextUpdaterState(host.updaterState, step);
  deliverRendererEvent(host, "updater", host.updaterState);
}
