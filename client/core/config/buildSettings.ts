// A setting KEY is fixed by the environment variable VITE_KEY at build time. Plain Node has no `import.meta.env`.
const settings: Record<string, unknown> = import.meta.env ?? {};

export function buildSetting(key: string, fallback = ""): string {
  const value = settings[`VITE_${key}`];
  return (typeof value === "string" && value.trim()) || fallback;
}

function buildFlag(key: string, fallback: boolean): boolean {
  return buildSetting(key, String(fallback)).toLowerCase() === "true";
}

/** The operator's server. A build that names none talks only to the origin that serves it, or to its host. */
export const DESKTOP_API_BASE_URL = buildSetting("DESKTOP_API_BASE_URL").replace(/\/+$/, "");
export const DESKTOP_WS_BASE_URL = buildSetting("DESKTOP_WS_BASE_URL", DESKTOP_API_BASE_URL.replace(/^http/, "ws"));
export const PUBLIC_APP_URL = buildSetting("PUBLIC_APP_URL", DESKTOP_API_BASE_URL);
export const DOWNLOADS_BASE_URL = buildSetting(
  "DOWNLOADS_BASE_URL",
  DESKTOP_API_BASE_URL && `${DESKTOP_API_BASE_URL}/downloads`,
);
export const DOWNLOADS_DESKTOP_ONLY = /^(1|true|yes|on)$/i.test(buildSetting("DOWNLOADS_DESKTOP_ONLY"));

export const CHANNELS_ENABLED = buildFlag("ENABLE_CHANNELS", true);
export const MEDIA_COMPOSER_ENABLED = buildFlag("MEDIA_COMPOSER_ENABLED", true);
export const DRAFTS_ENABLED =
  CHANNELS_ENABLED || MEDIA_COMPOSER_ENABLED || buildFlag("ENABLE_CONVERSATION_DRAFTS", true);
export const INVITE_ONLY_SIGNUP_ENABLED = buildFlag("INVITE_ONLY_SIGNUP_ENABLED", true);
export const SPACE_FOLDERS_TAB_ENABLED = buildFlag("ENABLE_SPACE_FOLDERS_TAB", false);
/** In words that the bundler works out, so that a build without it carries nothing of it. */
export const VIRTUALIZED_HISTORY_ENABLED = import.meta.env?.VITE_ENABLE_BOUNDED_HISTORY === "true";
export const PERFORMANCE_MONITOR_ENABLED = buildFlag("PERFORMANCE_MONITOR_ENABLED", false);
