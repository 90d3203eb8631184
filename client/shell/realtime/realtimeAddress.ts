import { DESKTOP_WS_BASE_URL } from "../../core/config/buildSettings.ts";
import { desktopApiBaseUrl, desktopRealtimeBaseUrl } from "../../core/desktop/bridge.ts";

/** The origin of the realtime socket, without a trailing slash. */
export function resolveRealtimeBaseUrl(): string {
  const fromHost = withoutTrailingSlashes(desktopRealtimeBaseUrl());
  if (fromHost) return fromHost;
  const apiBase = desktopApiBaseUrl();
  if (apiBase) return apiBase.replace(/^http/, "ws").replace(/\/api\/?$/, "");
  const { protocol, host } = window.location;
  const built = withoutTrailingSlashes(DESKTOP_WS_BASE_URL);
  if (built && (protocol === "file:" || protocol === "app:")) return built;
  return `${protocol === "https:" ? "wss:" : "ws:"}//${host}`;
}

export function realtimeAddress(accessToken: string, lastEventId: string): string {
  const query = new URLSearchParams({ access_token: accessToken });
  if (lastEventId) query.set("last_event_id", lastEventId);
  return `${resolveRealtimeBaseUrl()}/api/v1/realtime?${query}`;
}

function withoutTrailingSlashes(address: string): string {
  return address.trim().replace(/\/+$/, "");
}
