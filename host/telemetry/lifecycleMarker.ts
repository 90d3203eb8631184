import { readFileSync } from "node:fs";
import { DESKTOP_PLATFORMS, type DesktopPlatform } from "../../shared/crashReports/processNames.ts";
import { asRecord, asText, isOneOf } from "../../shared/untrusted.ts";
import { atomicWrite } from "../files/atomicWrite.ts";

const MARKER_VERSION = 1;

/** What a run leaves on the disk, so that the next one can tell how it ended. */
export interface LifecycleMarker {
  version: typeof MARKER_VERSION;
  state: "active" | "clean";
  authenticated: boolean;
  platform: DesktopPlatform;
  app_version: string;
  started_at: string;
  last_heartbeat_at: string;
}

export function createMarker(platform: DesktopPlatform, appVersion: string): LifecycleMarker {
  const now = new Date().toISOString();
  return {
    version: MARKER_VERSION,
    state: "active",
    authenticated: false,
    platform,
    app_version: appVersion,
    started_at: now,
    last_heartbeat_at: now,
  };
}

/** A missing or damaged marker counts as no previous run. */
export function readMarker(markerPath: string): LifecycleMarker | null {
  try {
    const marker: unknown = JSON.parse(readFileSync(markerPath, "utf8"));
    return validMarker(marker) ? marker : null;
  } catch {
    return null;
  }
}

export function writeMarker(markerPath: string, marker: LifecycleMarker): void {
  atomicWrite(markerPath, `${JSON.stringify(marker)}\n`);
}

function validMarker(value: unknown): value is LifecycleMarker {
  const marker = asRecord(value);
  return (
    marker.version === MARKER_VERSION &&
    isOneOf(["active", "clean"], marker.state) &&
    typeof marker.authenticated === "boolean" &&
    isOneOf(DESKTOP_PLATFORMS, marker.platform) &&
    /^[\w.+-]{1,32}$/.test(asText(marker.app_version)) &&
    [marker.started_at, marker.last_heartbeat_at].every((time) => !Number.isNaN(Date.parse(asText(time))))
  );
}
