import { app, session } from "electron";
import { sanitizeHeaderRecord } from "../apiBridge/headers.ts";
import { APP_LATIN_NAME } from "../appIdentity.ts";
import type { HostFetch } from "../hostState.ts";

/** The host's own calls have a session of their own, so that the hooks meant for pages don't rewrite them. */
const HOST_NETWORK_PARTITION = "persist:velmo-host-network";

/** A cache here would ignore the token, and hand one person's files to the next. The pages have their own. */
const hostSession = () => session.fromPartition(HOST_NETWORK_PARTITION, { cache: false });

export const hostFetch: HostFetch = (url, init) => hostSession().fetch(url, init);

/** The shell puts the application's name into every request, and its scheme handlers throw at a Russian letter. */
export function configureUserAgent(): void {
  app.userAgentFallback = app.userAgentFallback.replace(/[^ -~]+/g, APP_LATIN_NAME);
}

/** At a Russian file name in a header the shell's `fetch` throws where nobody can catch it, and never answers. */
export function configureHostNetwork(): void {
  hostSession().webRequest.onHeadersReceived(({ responseHeaders = {} }, proceed) => {
    proceed({ responseHeaders: sanitizeHeaderRecord(responseHeaders) });
  });
}
