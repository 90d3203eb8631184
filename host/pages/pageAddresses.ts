import type { WebContents } from "electron";
import { join } from "node:path";
import { decodePath, isApiPath } from "../apiBridge/apiPath.ts";
import type { HostFacts } from "../hostState.ts";

export const APP_SCHEME = "app";
const APP_HOST = "renderer";
export const APP_ORIGIN = `${APP_SCHEME}://${APP_HOST}`;

type WithSettings = Pick<HostFacts, "settings">;

/** The client's built files. */
export function rendererDistDir(appDir: string): string {
  return join(appDir, "renderer-dist");
}

export function getRendererUrl({ settings }: WithSettings): string {
  return settings.DEV_SERVER_URL || `${APP_ORIGIN}/index.html`;
}

export function buildRendererUrl(host: WithSettings, params: Record<string, string>): string {
  const url = new URL(getRendererUrl(host));
  for (const [name, value] of Object.entries(params)) url.searchParams.set(name, value);
  return url.href;
}

/** The address is one of the client's own pages. What lies under "/api" comes from the server, and is not. */
export function isRendererNavigationUrl({ settings }: WithSettings, target: string): boolean {
  const isOwnSite = isSameSite(target, APP_ORIGIN) || isSameSite(target, settings.DEV_SERVER_URL);
  return isOwnSite && !isApiPath(decodePath(new URL(target)) ?? "");
}

/** The value of an `Origin` header names the client's own pages. */
export function isPageOrigin({ settings }: WithSettings, origin: string): boolean {
  return origin === APP_ORIGIN || origin === URL.parse(settings.DEV_SERVER_URL)?.origin;
}

/** `URL.origin` is "null" for every scheme that Node does not know, so it cannot be compared. */
export function isSameSite(address: string, reference: string): boolean {
  const [url, other] = [URL.parse(address), URL.parse(reference)];
  if (!url || !other || url.protocol !== other.protocol || url.host !== other.host) return false;
  return url.protocol !== "file:" || url.pathname === other.pathname;
}

/** The address is served by this computer. */
export function isTrustedAddress(address: string): boolean {
  if (address.startsWith("file://") || address.startsWith(`${APP_SCHEME}://`)) return true;
  const hostname = URL.parse(address)?.hostname;
  return hostname === "127.0.0.1" || hostname === "localhost";
}

export function isTrustedPermissionRequestingOrigin(page: WebContents | null): boolean {
  return page !== null && !page.isDestroyed() && isTrustedAddress(page.getURL());
}
