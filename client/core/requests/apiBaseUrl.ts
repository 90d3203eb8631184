import { DESKTOP_API_BASE_URL } from "../config/buildSettings.ts";
import { desktopApiBaseUrl } from "../desktop/bridge.ts";

const LOCAL_HOST_NAMES = ["localhost", "127.0.0.1", "host.docker.internal"];

/** What stands before "/v1/…". Empty means the page's own origin. */
export function getApiBaseUrl(): string {
  const bridgeBase = desktopApiBaseUrl();
  if (bridgeBase) return bridgeBase;
  const { protocol = "", hostname = "" } = globalThis.location ?? {};
  if (protocol === "app:") return "/api";
  if (protocol === "file:" && DESKTOP_API_BASE_URL) return DESKTOP_API_BASE_URL;
  return LOCAL_HOST_NAMES.includes(hostname.toLowerCase()) ? "/api" : "";
}

export function requestsGoThroughHost(): boolean {
  return desktopApiBaseUrl() !== "" || globalThis.location?.protocol === "app:";
}
