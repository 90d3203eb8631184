import type { BeforeSendResponse, OnBeforeSendHeadersListenerDetails, Session } from "electron";
import { ASSET_KEY_HEADER, assetKey } from "../apiBridge/assetKey.ts";
import { sanitizeHeaderRecord, setHeaderValue } from "../apiBridge/headers.ts";
import type { HostState } from "../hostState.ts";
import { APP_ORIGIN, isPageOrigin } from "./pageAddresses.ts";
import { admitRealtimeRequest, isRealtimeAllowed, isRealtimeRequest } from "./realtimePolicy.ts";

/** A session keeps one listener for each of these events: a second would replace the first. */
export function configureDesktopCors(host: HostState, { webRequest }: Session): void {
  webRequest.onBeforeRequest(async (details, proceed) => {
    proceed({ cancel: isRealtimeRequest(details) && !(await admitRealtimeRequest(host, details)) });
  });
  webRequest.onBeforeSendHeaders((details, proceed) => proceed(outgoingHeaders(host, details)));
  webRequest.onHeadersReceived((details, proceed) => {
    const responseHeaders = sanitizeHeaderRecord(details.responseHeaders ?? {});
    if (isClientCallToServer(host, details)) {
      setHeaderValue(responseHeaders, "Access-Control-Allow-Origin", APP_ORIGIN);
      setHeaderValue(responseHeaders, "Access-Control-Allow-Credentials", "true");
      setHeaderValue(responseHeaders, "Vary", "Origin");
    }
    proceed({ responseHeaders });
  });
}

/** For a session that shows pictures but never calls the server itself. */
export function configureAssetAccess(host: HostState, { webRequest }: Session): void {
  webRequest.onBeforeSendHeaders((details, proceed) =>
    proceed({ requestHeaders: { ...details.requestHeaders, ...assetHeaders(host, details) } }),
  );
}

function assetHeaders(host: HostState, { url, initiatorOrigin }: OnBeforeSendHeadersListenerDetails) {
  const key = assetKey(host, URL.parse(url));
  return key && (!initiatorOrigin || isPageOrigin(host, initiatorOrigin)) ? { [ASSET_KEY_HEADER]: key } : undefined;
}

function outgoingHeaders(host: HostState, details: OnBeforeSendHeadersListenerDetails): BeforeSendResponse {
  const requestHeaders = sanitizeHeaderRecord({ ...details.requestHeaders, ...assetHeaders(host, details) });
  if (isRealtimeRequest(details)) {
    if (!isRealtimeAllowed(host, details)) return { cancel: true };
    setHeaderValue(requestHeaders, "Origin", host.profile.apiOrigin);
  } else if (isClientCallToServer(host, details)) {
    setHeaderValue(requestHeaders, "Origin", APP_ORIGIN);
  }
  return { requestHeaders };
}

/** Foreign pages share this session (the sign-in popup, embedded frames), and must not pass for the client. */
function isClientCallToServer(host: HostState, { url, initiatorOrigin }: { url: string; initiatorOrigin?: string }) {
  return URL.parse(url)?.origin === host.profile.apiOrigin && (!initiatorOrigin || isPageOrigin(host, initiatorOrigin));
}
