import { publicAppUrlOrDefault } from "../config/runtimeConfig.ts";
import { desktopBridgePublicAppUrl } from "../desktop/bridge.ts";

export function isWebAddress(url: Pick<URL, "protocol">): boolean {
  return url.protocol === "http:" || url.protocol === "https:";
}

/** Where links that people share point to. Empty when this installation has no web address. */
export function publicAppBase(): string {
  const page = globalThis.location;
  const base =
    desktopBridgePublicAppUrl() || publicAppUrlOrDefault() || (page && isWebAddress(page) ? page.origin : "");
  return base.replace(/\/+$/, "");
}
