import { messageOf } from "../../shared/untrusted.ts";
import type { HostState } from "../hostState.ts";
import { ensureDesktopServerIdentity } from "../servers/serverIdentity.ts";
import { forcePdfInlineHeaders, type HeaderRecord, sanitizeHeadersForResponse } from "./headers.ts";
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

/** Null when the percent-encoding is broken. */
export function decodePath(url: URL): string | null {
  try {
    return decodeURIComponent(url.pathname);
  } catch {
    return null;
  }
}

export function isApiPath(path: string): boolean {
  return path === "/api" || path.startsWith("/api/");
}

/** The path is set, never resolved: resolving "/api//other.host/x" would send the user's token to that host. */
export function apiTarget(apiOrigin: string, path: string, query: string): URL {
  const target = new URL(apiOrigin);
  target.pathname = path.slice("/api".length);
  target.search = query;
  return target;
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
  headers.set("Origin", host.profile.apiOrigin);
  await ensureDesktopServerIdentity(host);
  const response = await host.fetch(target.href, {
    method,
    headers,
    body: body?.byteLength ? body : null,
    signal: timer.signal,
    redirect: "error",
    credentials: "omit",
  });
  timer.startResponse(response);
  return { response, headers: forcePdfInlineHeaders(sanitizeHeadersForResponse(response.headers), target) };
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
