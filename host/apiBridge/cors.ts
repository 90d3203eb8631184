import type { IncomingMessage } from "node:http";
import type { HostState } from "../hostState.ts";
import { isPageOrigin } from "../pages/pageAddresses.ts";
import type { HeaderRecord } from "./headers.ts";

const ALLOWED_HEADERS = "authorization,cache-control,content-type,x-requested-with,x-velmo-bridge-timeout-ms";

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
    "access-control-expose-headers":
      "accept-ranges,content-disposition,content-length,content-range,content-type,date,retry-after",
  };
}
