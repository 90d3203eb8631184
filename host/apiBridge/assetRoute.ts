import type { IncomingMessage } from "node:http";
import type { HostState } from "../hostState.ts";
import { isPageOrigin } from "../pages/pageAddresses.ts";
import { bringsAssetKey } from "./assetKey.ts";
import { toProxyHeaders } from "./headers.ts";
import { mayHaveBody, withoutQuery } from "./upstream.ts";

/** Media elements cannot send a token, so the bridge adds it, and no address ever has to carry one. */
export function routeAsset(host: HostState, request: IncomingMessage, url: URL): { target: URL; headers: Headers } {
  const target = new URL(url.searchParams.get("path") ?? "", host.profile.apiOrigin);
  const isOwnServer = target.origin === host.profile.apiOrigin;
  if (!isOwnServer && target.protocol !== "https:") throw new Error("External assets must use HTTPS");
  // Deleting writes the whole query anew, which could break a signed address.
  if (target.searchParams.has("access_token")) target.searchParams.delete("access_token");

  const token = host.desktopAuthToken;
  host.log.info("[desktop-api-bridge] asset request", { target: withoutQuery(target), hasToken: token !== "" });
  const headers = toProxyHeaders(request.headers);
  headers.delete("Authorization");
  if (token && isOwnServer && mayBorrowToken(host, request)) headers.set("Authorization", `Bearer ${token}`);
  return { target, headers };
}

/** Images send no `Origin`, and neither does any other program on this computer: only the key tells them apart. */
function mayBorrowToken(host: HostState, request: IncomingMessage): boolean {
  const { method = "GET", headers } = request;
  return (
    bringsAssetKey(host, request) &&
    !mayHaveBody(method) &&
    `http://${headers.host}` === host.localApiBridgeOrigin &&
    (headers.origin === undefined || isPageOrigin(host, headers.origin))
  );
}
