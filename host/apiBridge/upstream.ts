import { DISCOVERY_PATH } from "../../shared/servers/discovery.ts";
import { messageOf } from "../../shared/untrusted.ts";
import type { HostState } from "../hostState.ts";
import { ensureDesktopServerIdentity, followDiscovery } from "../servers/serverIdentity.ts";
import { forbidScripts, forcePdfInlineHeaders, type HeaderRecord, sanitizeHeadersForResponse } from "./headers.ts";
import { isAbortLikeError, type ProgressTimer } from "./progressTimer.ts";

export interface UpstreamCall {
  target: URL;
  method: string;
  headers: Headers;
  body: Uint8Array<ArrayBuffer> | null;
}

export interface BridgeFailure {
  status: number;
  code: string;
  message: string;
}

export function mayHaveBody(method: string): boolean {
  return method !== "GET" && method !== "HEAD";
}

/** No redirects and no cookies, and nothing at all before the server has shown that it is the selected one. */
export async function callUpstream(
  host: HostState,
  { target, method, headers, body }: UpstreamCall,
  timer: ProgressTimer,
): Promise<{ response: Response; headers: HeaderRecord }> {
  // Towards another site the network stack would take this for a CORS request, and refuse most pictures.
  if (target.origin === host.profile.apiOrigin) headers.set("Origin", target.origin);
  await ensureDesktopServerIdentity(host);
  const response = await host.fetch(target.href, {
    method,
    headers,
    body: body?.byteLength ? body : null,
    signal: timer.signal,
    redirect: "error",
    credentials: "omit",
  });
  if (target.href === host.profile.apiOrigin + DISCOVERY_PATH) await followDiscovery(host, response.clone());
  timer.startResponse(response);
  const replyHeaders = forcePdfInlineHeaders(sanitizeHeadersForResponse(response.headers), target);
  return { response, headers: forbidScripts(replyHeaders, response.status) };
}

export function describeFailure(error: unknown, fallbackMessage: string): BridgeFailure {
  const message = messageOf(error) || fallbackMessage;
  return isAbortLikeError(error)
    ? { status: 504, code: "desktop_proxy_timeout", message }
    : { status: 502, code: "desktop_proxy_failed", message };
}

/** An address for the log. Its query may hold a token or what somebody searched for. */
export function withoutQuery(address: string | URL): string {
  const url = URL.parse(address);
  return url ? `${url.protocol}//${url.host}${url.pathname}` : "[invalid URL]";
}
