import type { IncomingMessage } from "node:http";
import type { HostState } from "../hostState.ts";
import { isPageOrigin } from "../pages/pageAddresses.ts";
import { isLoopbackHost } from "../servers/serverAddress.ts";
import type { HeaderRecord } from "./headers.ts";

const ALLOWED_HEADERS = "authorization,cache-control,content-type,x-requested-with,x-velmo-bridge-timeout-ms";
const EXPOSED_HEADERS = "accept-ranges,content-disposition,content-length,content-range,content-type,retry-after";

/** Any web page can send to this address. Other programs, and pictures, bring no origin. */
export function isFromForeignPage(host: HostState, { headers }: IncomingMessage, onlyReads: boolean): boolean {
  // A site whose name was made to resolve to this computer could read whatever the bridge can fetch.
  if (!isLoopbackHost(URL.parse(`http://${headers.host}`)?.hostname ?? "")) return true;
  return !onlyReads && headers.origin !== undefined && !isPageOrigin(host, headers.origin);
}

/** Only the host's own pages may read what the bridge answers, whatever the server would allow. */
export function addLocalBridgeCorsHeaders(
  host: HostState,
  request: IncomingMessage,
  headers: HeaderRecord,
): HeaderRecord {
  const { origin, "access-control-request-headers": asked = "" } = request.headers;
  const { "access-control-allow-origin": _origin, "access-control-allow-credentials": _credentials, ...own } = headers;
  return {
    ...own,
    ...(origin && isPageOrigin(host, origin) ? { "access-control-allow-origin": origin } : {}),
    vary: "Origin",
    "access-control-allow-methods": "GET,POST,PUT,PATCH,DELETE,OPTIONS",
    "access-control-allow-headers": /\bx-request-id\b/i.test(asked)
      ? `${ALLOWED_HEADERS},x-request-id`
      : ALLOWED_HEADERS,
    // From these replies the page knows the server's time.
    "access-control-expose-headers": request.url?.startsWith("/api/v1/auth/")
      ? `${EXPOSED_HEADERS},date`
      : EXPOSED_HEADERS,
  };
}
