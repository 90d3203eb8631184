import { buildSetting } from "../../core/config/buildSettings.ts";
import { desktopBridgePublicAppUrl } from "../../core/desktop/bridge.ts";
import { isLocalDevelopmentHost } from "./originRules.ts";

/** Where a developer's machine serves the widget. */
const LOCAL_WEB_CHAT = "http://localhost:18082";

export function webchatPublicBaseUrl(): string {
  const { hostname, origin } = location;
  return (
    buildSetting("WEBCHAT_PUBLIC_BASE_URL").replace(/\/+$/, "") ||
    desktopBridgePublicAppUrl() ||
    (isLocalDevelopmentHost(hostname) ? LOCAL_WEB_CHAT : origin)
  );
}

export function webchatEmbedSnippet(bridgeId: string): string {
  return `<script async src="${webchatPublicBaseUrl()}/webchat/v1/loader.js" data-bridge-id="${bridgeId}"></script>`;
}

export function webchatTestPageUrl(bridgeId: string): string {
  return `${webchatPublicBaseUrl()}/webchat/v1/test?bridge_id=${encodeURIComponent(bridgeId)}`;
}

export function webchatLogoPreviewUrl(address: string): string {
  const trimmed = address.trim();
  return trimmed.startsWith("/webchat/") ? webchatPublicBaseUrl() + trimmed : trimmed;
}

export function webchatLogoInitials(name: string): string {
  const [first = "W", second] = name.trim().split(/\s+/).filter(Boolean);
  const letters = second ? [...first].slice(0, 1).concat([...second].slice(0, 1)) : [...first].slice(0, 2);
  return letters.join("").toUpperCase();
}
