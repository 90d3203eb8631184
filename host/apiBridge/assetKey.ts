import { createHmac, randomBytes, timingSafeEqual } from "node:crypto";
import type { IncomingMessage } from "node:http";
import type { HostState } from "../hostState.ts";

export const ASSET_KEY_HEADER = "x-velmo-asset-key";

const secret = randomBytes(32);

/** Opens one address for as long as the host runs. Undefined for anything but the bridge's asset route. */
export function assetKey(host: HostState, url: URL | null): string | undefined {
  if (url?.origin !== host.localApiBridgeOrigin || url.pathname !== "/asset") return undefined;
  return createHmac("sha256", secret)
    .update(url.searchParams.get("path") ?? "")
    .digest("base64url");
}

/** The client's pages get the key as a header, and a link for the system's browser in its query. */
export function bringsAssetKey(host: HostState, request: IncomingMessage): boolean {
  const url = new URL(request.url ?? "", host.localApiBridgeOrigin);
  const given = Buffer.from(String(request.headers[ASSET_KEY_HEADER] ?? url.searchParams.get("key")));
  const expected = Buffer.from(assetKey(host, url) ?? "");
  return expected.length > 0 && given.length === expected.length && timingSafeEqual(given, expected);
}
