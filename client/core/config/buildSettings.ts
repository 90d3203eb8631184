// A setting KEY is fixed by the environment variable VITE_KEY at build time. Plain Node has no `import.meta.env`.
const settings: Record<string, unknown> = import.meta.env ?? {};

export function buildSetting(key: string, fallback = ""): string {
  const value = settings[`VITE_${key}`];
  return (typeof value === "string" && value.trim()) || fallback;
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

// Switches are written out, so that the bundler can work them out: a build carries nothing of what it has switched off.
export const CHANNELS_ENABLED = import.meta.env?.VITE_ENABLE_CHANNELS !== "false";
export const MEDIA_COMPOSER_ENABLED = import.meta.env?.VITE_MEDIA_COMPOSER_ENABLED !== "false";
export const DRAFTS_ENABLED =
  CHANNELS_ENABLED || MEDIA_COMPOSER_ENABLED || import.meta.env?.VITE_ENABLE_CONVERSATION_DRAFTS !== "false";
export const INVITE_ONLY_SIGNUP_ENABLED = import.meta.env?.VITE_INVITE_ONLY_SIGNUP_ENABLED !== "false";
export const SPACE_FOLDERS_TAB_ENABLED = import.meta.env?.VITE_ENABLE_SPACE_FOLDERS_TAB === "true";
export const VIRTUALIZED_HISTORY_ENABLED = import.meta.env?.VITE_ENABLE_BOUNDED_HISTORY === "true";
export const PERFORMANCE_MONITOR_ENABLED = import.meta.env?.VITE_PERFORMANCE_MONITOR_ENABLED === "true";
