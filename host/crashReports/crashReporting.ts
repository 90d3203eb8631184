import { readdirSync } from "node:fs";
import { join } from "node:path";
import { RELEASE_PREFIX } from "../../shared/crashReports/crashEvent.ts";
import { normalizeDesktopPlatform } from "../../shared/crashReports/processNames.ts";
import { scrubDesktopRendererBreadcrumb } from "../../shared/crashReports/scrubEvent.ts";
import { normalizeRendererAssetFilenames } from "../../shared/crashReports/stackFilenames.ts";
import type { DesktopState } from "../../shared/desktop/bridge.ts";
import { messageOf } from "../../shared/untrusted.ts";
import { MINI_WINDOW_PARTITION } from "../calls/miniWindowLifecycle.ts";
import type { HostState } from "../hostState.ts";
import { rendererDistDir } from "../pages/pageAddresses.ts";
import type { ShellServices } from "../services/services.ts";
import { scrubSentryEvent } from "./scrubSentryEvent.ts";

/** Only in a packaged build that has an address to report to, and never on a meeting-room computer. */
export function initializeDesktopCrashReporting(host: HostState, services: ShellServices): void {
  const { enabled, dsn, environment, release, rendererAssetFilenames } = describeCrashReporting(host);
  if (!enabled || host.profile.roomModeActive) return;
  try {
    host.desktopSentry = services.startCrashClient({
      dsn,
      environment,
      release,
      tags: { desktop_platform: normalizeDesktopPlatform(host.platform), process_type: "main", is_packaged: "true" },
      partitions: [MINI_WINDOW_PARTITION],
      scrubEvent: (event) => scrubSentryEvent(event, rendererAssetFilenames),
      scrubDesktopRendererBreadcrumb,
    });
  } catch (error) {
    host.log.warn("[desktop-observability] crash reporting unavailable", { error: messageOf(error) });
  }
}

export function describeCrashReporting(host: HostState): DesktopState["crashReporting"] {
  const dsn = host.isPackaged ? host.settings.DESKTOP_SENTRY_DSN : "";
  return {
    enabled: dsn !== "",
    dsn,
    environment: host.settings.DESKTOP_SENTRY_ENVIRONMENT,
    release: desktopReleaseName(host.version),
    rendererAssetFilenames: host.rendererAssetFilenames,
  };
}

/** Without the list every frame of a page is redacted, which is safe. */
export function loadDesktopRendererAssetFilenames(appDir: string): string[] {
  try {
    const entries = readdirSync(join(rendererDistDir(appDir), "assets"), { withFileTypes: true });
    return normalizeRendererAssetFilenames(entries.filter((entry) => entry.isFile()).map(({ name }) => name));
  } catch {
    return [];
  }
}

function desktopReleaseName(version: string): string {
  return RELEASE_PREFIX + (version.trim() || "unknown");
}
