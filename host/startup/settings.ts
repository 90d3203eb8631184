import { readFileSync } from "node:fs";
import { asRecord, asText } from "../../shared/untrusted.ts";

export const DEFAULT_APP_WINDOW_TITLE = "Велмо - российский безопасный мессенджер с ИИ для команд";
const PUBLIC_SERVER_ORIGIN = "https://app.velmo.example";

export type Environment = Record<string, string | undefined>;

/** The runtime configuration file. Its values are checked as they are read. */
export interface DesktopRuntimeConfig {
  desktopApiOrigin?: unknown;
  desktopPublicAppUrl?: unknown;
  desktopAppCaption?: unknown;
  desktopUpdatesDisabled?: unknown;
  desktopWebSearchUrl?: unknown;
  desktopSentryDsn?: unknown;
  desktopSentryEnvironment?: unknown;
  desktopLifecycleEnabled?: unknown;
}

export type HostSettings = ReturnType<typeof resolveSettings>;

/** The first of the files that can be read and parsed. */
export function loadRuntimeConfig(candidates: string[]): DesktopRuntimeConfig {
  for (const file of candidates) {
    try {
      return asRecord(JSON.parse(readFileSync(file, "utf8")));
    } catch {
      continue;
    }
  }
  return {};
}

/** The environment wins over the configuration file, and the file over the built-in default. */
export function resolveSettings(env: Environment, config: DesktopRuntimeConfig) {
  const apiOrigin = withoutTrailingSlashes(
    firstText(env.VELMO_DESKTOP_API_ORIGIN, config.desktopApiOrigin) || PUBLIC_SERVER_ORIGIN,
  );
  return {
    APP_WINDOW_TITLE: firstText(env.VELMO_DESKTOP_APP_CAPTION, config.desktopAppCaption) || DEFAULT_APP_WINDOW_TITLE,
    BUILD_DEFAULT_API_ORIGIN: apiOrigin,
    BUILD_DEFAULT_PUBLIC_APP_URL: firstText(env.VELMO_DESKTOP_PUBLIC_APP_URL, config.desktopPublicAppUrl) || apiOrigin,
    DESKTOP_WEB_SEARCH_URL: firstText(
      env.VELMO_DESKTOP_WEB_SEARCH_URL,
      config.desktopWebSearchUrl,
      env.VITE_AGENT_WEB_SEARCH_URL,
    ),

    DESKTOP_UPDATES_DISABLED: envFlag(env.VELMO_DESKTOP_UPDATES_DISABLED) || config.desktopUpdatesDisabled === true,
    UPDATE_INTERVAL_MS: envDelay(env.VELMO_DESKTOP_UPDATE_INTERVAL_MS, 900_000),
    UPDATE_ALLOW_PRERELEASE: env.VELMO_DESKTOP_UPDATE_ALLOW_PRERELEASE === "1",
    UPDATE_WHEN_UNPACKAGED: Boolean(env.VELMO_DESKTOP_UPDATES_URL),

    DESKTOP_BRIDGE_REQUEST_TIMEOUT_MS: envDelay(env.VELMO_DESKTOP_BRIDGE_REQUEST_TIMEOUT_MS, 15_000),
    DESKTOP_BRIDGE_MAX_REQUEST_TIMEOUT_MS: envDelay(env.VELMO_DESKTOP_BRIDGE_MAX_REQUEST_TIMEOUT_MS, 14_400_000),

    DESKTOP_SENTRY_DSN: firstText(env.VELMO_DESKTOP_SENTRY_DSN, config.desktopSentryDsn),
    DESKTOP_SENTRY_ENVIRONMENT:
      firstText(env.VELMO_DESKTOP_SENTRY_ENVIRONMENT, config.desktopSentryEnvironment) || "production",
    DESKTOP_LIFECYCLE_ENABLED: envFlag(env.VELMO_DESKTOP_LIFECYCLE_ENABLED, config.desktopLifecycleEnabled === true),
    PERFORMANCE_DIAGNOSTICS: env.VELMO_PERFORMANCE_DIAGNOSTICS === "true",
    DESKTOP_FORWARD_RENDERER_CONSOLE: envFlag(env.VELMO_DESKTOP_FORWARD_RENDERER_CONSOLE),

    /** A development server that shows the client in place of the packaged files. */
    DEV_SERVER_URL: firstText(env.VELMO_DESKTOP_DEV_SERVER_URL),
    DESKTOP_OPEN_DEVTOOLS: envFlag(env.VELMO_DESKTOP_OPEN_DEVTOOLS),
    /** A data folder of its own, so that a second person can run an unpackaged host beside the first. */
    USER_DATA_DIR: firstText(env.VELMO_DESKTOP_USER_DATA_DIR),
    /** Lets an unpackaged host on Linux be controlled from a conference. */
    REMOTE_CONTROL_TRIAL: envFlag(env.VELMO_DESKTOP_REMOTE_CONTROL_TRIAL),
    /** "2/3" for the second of three people whose windows share the screen. */
    SEAT: firstText(env.VELMO_DESKTOP_SEAT),
  };
}

function firstText(...sources: unknown[]): string {
  return asText(sources.find((source) => asText(source) !== "")).trim();
}

function envFlag(value: string | undefined, fallback = false): boolean {
  return value === undefined ? fallback : ["1", "true", "yes", "on"].includes(value.trim().toLowerCase());
}

/** A timer takes a negative delay, and one beyond 31 bits, as 1 ms. */
function envDelay(value: string | undefined, fallback: number): number {
  const delay = Number.parseInt(value ?? "", 10);
  return delay > 0 ? Math.min(delay, 2 ** 31 - 1) : fallback;
}

function withoutTrailingSlashes(address: string): string {
  return address.replace(/\/+$/, "");
}
