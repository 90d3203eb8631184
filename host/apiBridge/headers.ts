import { clamp } from "../../shared/untrusted.ts";
import type { HostSettings } from "../startup/settings.ts";
import { ASSET_KEY_HEADER } from "./assetKey.ts";

export type HeaderRecord = Record<string, string | string[]>;

/** Headers as Node gives them, or as the entries of a fetch `Headers`. */
export type HeaderSource = Headers | Record<string, string | string[] | undefined>;

const TIMEOUT_HEADER = "x-velmo-bridge-timeout-ms";

/** The body is forwarded whole, so whatever describes its transfer stays behind too. */
const DROPPED_REQUEST_HEADERS = new Set([
  "connection",
  "content-length",
  "cookie",
  "cookie2",
  "expect",
  "host",
  "keep-alive",
  "origin",
  "referer",
  "transfer-encoding",
  "upgrade",
  "via",
  ASSET_KEY_HEADER,
  TIMEOUT_HEADER,
]);

/** The network stack has unpacked the body, so its length and encoding no longer hold. */
const DROPPED_RESPONSE_HEADERS = new Set([
  "connection",
  "content-encoding",
  "content-length",
  "keep-alive",
  "proxy-connection",
  "transfer-encoding",
  "upgrade",
]);

export function toProxyHeaders(source: HeaderSource): Headers {
  const headers = new Headers();
  for (const [name, values] of Object.entries(sanitizeHeaderRecord(source))) {
    const lowerName = name.toLowerCase();
    if (DROPPED_REQUEST_HEADERS.has(lowerName) || /^(proxy|sec)-/.test(lowerName)) continue;
    for (const value of [values].flat()) headers.append(name, value);
  }
  return headers;
}

export function sanitizeHeadersForResponse(source: HeaderSource): HeaderRecord {
  const entries = Object.entries(sanitizeHeaderRecord(source));
  return Object.fromEntries(entries.filter(([name]) => !DROPPED_RESPONSE_HEADERS.has(name.toLowerCase())));
}

export function sanitizeHeaderRecord(source: HeaderSource): HeaderRecord {
  const record: HeaderRecord = {};
  for (const [name, value] of source instanceof Headers ? source : Object.entries(source)) {
    if (value === undefined) continue;
    const safe = Array.isArray(value) ? value.map(sanitizeHeaderValue) : sanitizeHeaderValue(value);
    // A header list repeats "set-cookie" instead of joining its values.
    record[name] = Object.hasOwn(record, name) ? [record[name] ?? [], safe].flat() : safe;
  }
  return record;
}

/** HTTP libraries refuse a header with characters beyond Latin-1, such as a Russian file name. */
export function sanitizeHeaderValue(value: string): string {
  return value.replace(/[^\x00-\xff]+/g, (text) => encodeURIComponent(text.toWellFormed()));
}

function getHeaderValue(record: HeaderRecord, name: string): string {
  return String(record[findHeaderKey(record, name) ?? name] ?? "");
}

export function setHeaderValue(record: HeaderRecord, name: string, value: string): void {
  record[findHeaderKey(record, name) ?? name] = value;
}

function findHeaderKey(record: HeaderRecord, name: string): string | undefined {
  return Object.keys(record).find((key) => key.toLowerCase() === name.toLowerCase());
}

/** A caller may ask for more time than the default, up to the maximum, but never for less. */
export function getBridgeRequestTimeoutMs(source: HeaderSource, settings: HostSettings): number {
  const wish = source instanceof Headers ? source.get(TIMEOUT_HEADER) : source[TIMEOUT_HEADER];
  const { DESKTOP_BRIDGE_REQUEST_TIMEOUT_MS: usual, DESKTOP_BRIDGE_MAX_REQUEST_TIMEOUT_MS: longest } = settings;
  return clamp(Number.parseInt(String(wish), 10) || usual, usual, Math.max(usual, longest));
}

/** A PDF is shown in the page, even when the server offers it as a download. */
export function forcePdfInlineHeaders(headers: HeaderRecord, upstreamUrl: URL): HeaderRecord {
  if (!shouldForcePdfInline(headers, upstreamUrl)) return headers;
  const filename = /filename\*?=.*/i.exec(getHeaderValue(headers, "content-disposition"));
  setHeaderValue(headers, "content-disposition", filename ? `inline; ${filename[0]}` : "inline");
  setHeaderValue(headers, "content-type", "application/pdf");
  return headers;
}

/**
 * A document that somebody opens at one of the host's addresses must not run: its scripts would share their origin
 * with the route that lends the user's token. A PDF's scripts never reach that origin, and its viewer takes no sandbox.
 */
export function forbidScripts(headers: HeaderRecord, status: number): HeaderRecord {
  const { "content-security-policy": serverPolicy = [], ...others } = headers;
  // These headers are merged into a cached document's, which must keep the type and the policy that it came with.
  if (status === 304) delete others["content-type"];
  if (status === 304 || others["content-type"] === "application/pdf") return others;
  return { ...others, "content-security-policy": [serverPolicy, "sandbox allow-same-origin allow-downloads"].flat() };
}

function shouldForcePdfInline(headers: HeaderRecord, upstreamUrl: URL): boolean {
  return (
    /application\/pdf/i.test(getHeaderValue(headers, "content-type")) ||
    /\.pdf/i.test(getHeaderValue(headers, "content-disposition")) ||
    /\.pdf$/i.test(upstreamUrl.pathname)
  );
}
