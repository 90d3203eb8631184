import type { UpdaterState } from "../../shared/desktop/bridge.ts";
import { deliverRendererEvent } from "../bridge/events.ts";
import type { HostState } from "../hostState.ts";
import type { ShellServices, UpdateClient } from "../services/services.ts";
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
  const client = usableUpdateClient(host);
  if (!client) {
    const why = host.updateClient ? "skipped in development" : "disabled for this appliance build";
    publishUpdaterState(host, { status: "idle", message: `Updater ${why} (${reason}).` });
  } else {
    publishUpdaterState(host, { status: "checking", message: `Checking for updates (${reason})…` });
    await client.check().catch((error: unknown) => {
      const message = error instanceof Error ? error.message : "Update check failed.";
      publishUpdaterState(host, { status: "error", message });
    });
  }
  return host.updaterState;
}

/** Null when this build does not update itself. */
export function usableUpdateClient({ isPackaged, settings, updateClient }: HostState): UpdateClient | null {
  return isPackaged || settings.UPDATE_WHEN_UNPACKAGED ? updateClient : null;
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
