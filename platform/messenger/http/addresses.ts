import type { IncomingMessage } from "node:http";

const LOOPBACK_HOST = /^(localhost|127\.0\.0\.1)(:\d{1,5})?$/;

/** Nothing under a foreign host name: a web site could point one of its own at this machine. */
export function requestAddress(request: IncomingMessage): URL | null {
  const host = request.headers.host ?? "";
  return LOOPBACK_HOST.test(host) && request.url?.startsWith("/") ? URL.parse(`http://${host}${request.url}`) : null;
}

/** Everything is served both with and without the prefix `/api`. */
export function routePath(address: URL): string {
  return address.pathname.replace(/^\/api(?=\/)/, "");
}
