import { desktopApiBaseUrl } from "../desktop/bridge.ts";
import { getApiBaseUrl } from "../requests/apiBaseUrl.ts";

type OptionalText = string | null | undefined;

/**
 * An address that an image, video or link element can load. Such elements send no headers, so the host adds the
 * token, and in a browser it travels in the query: only ever to the server's own origin.
 */
export function mediaUrl(address: OptionalText, token?: OptionalText): string | undefined {
  if (!address) return undefined;
  if (/^(data|blob):/.test(address)) return address;
  const assetBase = desktopAssetBase();
  if (assetBase) return `${assetBase}/asset?path=${encodeURIComponent(address)}`;
  const absolute = absoluteApiUrl(address) ?? address;
  return token && isOnServerOrigin(absolute) ? withParameter(absolute, "access_token", token) : absolute;
}

/** With "Copy image", the browser's own menu also copies the address, and so the token into the letter that it is for. */
export function withholdMediaMenu(event: MouseEvent): void {
  const { target } = event;
  const isMedia = target instanceof HTMLImageElement || target instanceof HTMLMediaElement;
  if (isMedia && target.currentSrc.includes("access_token=")) event.preventDefault();
}

export function absoluteApiUrl(address: OptionalText): string | undefined {
  if (!address) return undefined;
  if (/^(https?:\/\/|data:|blob:)/.test(address)) return address;
  const base = getApiBaseUrl();
  return address.startsWith(base) ? address : base + address;
}

export function desktopAssetBase(): string {
  return desktopApiBaseUrl().replace(/\/api\/?$/, "");
}

/** A new photo keeps its address, so the version is what gets past the cache. */
export function withAvatarVersion(url: OptionalText, version?: number | OptionalText): string | undefined {
  if (!url) return undefined;
  return version ? withParameter(url, "v", String(version)) : url;
}

/** Decided by the URL parser, as the browser will: "//other/x" and "/\other/x" look like paths but are not. */
function isOnServerOrigin(address: string): boolean {
  const page = globalThis.location?.href ?? "http://page.invalid/";
  const server = URL.parse(getApiBaseUrl(), page);
  const target = URL.parse(address, page);
  return target !== null && target.protocol === server?.protocol && target.host === server.host;
}

function withParameter(address: string, name: string, value: string): string {
  // The parameter goes before the fragment, which is never sent.
  return address.replace(
    /^[^#]*/,
    (sent) => `${sent}${sent.includes("?") ? "&" : "?"}${name}=${encodeURIComponent(value)}`,
  );
}
