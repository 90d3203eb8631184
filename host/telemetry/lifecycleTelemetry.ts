import { join } from "node:path";
import { normalizeDesktopPlatform } from "../../shared/crashReports/processNames.ts";
import type { HostState } from "../hostState.ts";
import { ensureDesktopServerIdentity } from "../servers/serverIdentity.ts";
import { DesktopLifecycleReporter, type LifecycleEvent } from "./lifecycleReporter.ts";

export function isLifecycleTelemetryEnabled(host: HostState): boolean {
  return host.isPackaged && host.settings.DESKTOP_LIFECYCLE_ENABLED;
}

/** Only for the instance that holds the lock: a second one would take the first one's marker for a crash. */
export function startLifecycleTelemetry(host: HostState): void {
  if (!isLifecycleTelemetryEnabled(host)) return;
  host.desktopLifecycleReporter = new DesktopLifecycleReporter({
    markerPath: join(host.profile.userDataDir, "desktop-lifecycle.json"),
    endpoint: `${host.profile.apiOrigin}/v1/desktop/lifecycle-events`,
    platform: normalizeDesktopPlatform(host.platform),
    appVersion: host.version,
    async fetch(url, init) {
      await ensureDesktopServerIdentity(host);
      return host.fetch(url, init);
    },
    log: host.log,
    uptimeSeconds: () => process.uptime(),
  });
  host.desktopLifecycleReporter.start();
}

export function recordDesktopLifecycle(host: HostState, event: LifecycleEvent): void {
  host.desktopLifecycleReporter?.enqueueAuthenticated(event);
}
