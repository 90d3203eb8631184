import http, { type IncomingMessage } from "node:http";
import https from "node:https";
import type { Duplex } from "node:stream";
import { asRecord, asText } from "../../shared/untrusted.ts";
import type { HostState } from "../hostState.ts";
import { ensureDesktopServerIdentity } from "../servers/serverIdentity.ts";
import { apiTarget, decodePath, isApiPath } from "./apiPath.ts";
import { trackPendingUpgrade } from "./bridgeActivity.ts";
import { isFromForeignPage } from "./cors.ts";
import { type HeaderRecord, sanitizeHeaderRecord, sanitizeHeadersForResponse } from "./headers.ts";
import { isAbortLikeError } from "./progressTimer.ts";
import { connectTunnel } from "./tunnel.ts";
import { withoutQuery } from "./upstream.ts";

const BRIDGE_FAILED = "Desktop websocket bridge failed.";

type UpgradeAnswer =
  | { response: IncomingMessage; upstream: Duplex; upstreamHead: Buffer }
  | { response: IncomingMessage; body: Buffer };

/** Passes a WebSocket handshake on to the server and, when the server agrees, joins the two connections. */
export async function handleLocalApiBridgeUpgrade(
  host: HostState,
  request: IncomingMessage,
  socket: Duplex,
  head: Buffer,
): Promise<void> {
  socket.on("error", () => socket.destroy());
  if (isFromForeignPage(host, request, false)) return writeUpgradeError(socket, 403, "Foreign page.");
  try {
    await ensureDesktopServerIdentity(host);
  } catch {
    return writeUpgradeError(socket, 502, "Server identity unavailable.");
  }
  if (!request.url) return writeUpgradeError(socket, 400, "Missing request URL.");
  const url = URL.parse(request.url, "http://127.0.0.1");
  const path = url && decodePath(url);
  if (!url || !path) {
    host.log.warn("[desktop-ws-bridge] invalid upstream URL", { path: url?.pathname, code: "invalid_websocket_url" });
    return writeUpgradeError(socket, 502, BRIDGE_FAILED);
  }
  if (!isApiPath(path)) return writeUpgradeError(socket, 404, "Unknown desktop websocket bridge path.");
  if (socket.destroyed) return;

  const target = apiTarget(host.profile.apiOrigin, path, url.search);
  try {
    const answer = await askForUpgrade(host, request, socket, target);
    if ("body" in answer) return relayRefusal(socket, answer.response, answer.body);
    socket.write(acceptanceHead(answer.response));
    socket.write(answer.upstreamHead);
    answer.upstream.write(head);
    connectTunnel(host.bridgeActivity, socket, answer.upstream);
  } catch (error) {
    const code = asText(asRecord(error).code) || "websocket_failed";
    host.log.warn("[desktop-ws-bridge] request failed", { target: withoutQuery(target), code });
    writeUpgradeError(socket, isAbortLikeError(error) ? 504 : 502, BRIDGE_FAILED);
  }
}

/** Node's own client: the shell's network stack cannot hand over an upgraded socket. */
async function askForUpgrade(host: HostState, request: IncomingMessage, caller: Duplex, target: URL) {
  const answer = Promise.withResolvers<UpgradeAnswer>();
  const outgoing = (target.protocol === "http:" ? http : https).request(target, {
    method: request.method,
    headers: buildWebSocketProxyHeaders(request, target),
  });
  outgoing.on("error", answer.reject);
  outgoing.on("upgrade", (response, upstream, upstreamHead) => answer.resolve({ response, upstream, upstreamHead }));
  outgoing.on("response", (response) => {
    response.toArray().then((chunks) => answer.resolve({ response, body: Buffer.concat(chunks) }), answer.reject);
  });

  const giveUp = (reason: string) => outgoing.destroy(new Error(reason));
  const onCallerGone = () => {
    caller.destroy();
    giveUp("Desktop websocket bridge client disconnected.");
  };
  const timeoutMs = host.settings.DESKTOP_BRIDGE_REQUEST_TIMEOUT_MS;
  const deadline = setTimeout(giveUp, timeoutMs, `Desktop websocket bridge timed out after ${timeoutMs}ms`).unref();
  const finish = trackPendingUpgrade(host.bridgeActivity);
  // The server's sockets stay half open, so a caller that leaves shows as "end" and not as "close".
  caller.on("end", onCallerGone).on("close", onCallerGone);
  outgoing.end();
  try {
    return await answer.promise;
  } finally {
    finish();
    clearTimeout(deadline);
    caller.off("end", onCallerGone).off("close", onCallerGone);
  }
}

function buildWebSocketProxyHeaders(request: IncomingMessage, target: URL): HeaderRecord {
  return {
    ...sanitizeHeaderRecord(request.headers),
    host: target.host,
    origin: target.origin,
    connection: "Upgrade",
    upgrade: "websocket",
  };
}

function acceptanceHead({ httpVersion, statusCode, statusMessage, rawHeaders }: IncomingMessage): Buffer {
  const lines = rawHeaders.flatMap((name, index) => (index % 2 === 0 ? [`${name}: ${rawHeaders[index + 1]}`] : []));
  return httpHead(`HTTP/${httpVersion} ${statusCode} ${statusMessage || "Switching Protocols"}`, lines);
}

function relayRefusal(socket: Duplex, response: IncomingMessage, body: Buffer): void {
  const headers = sanitizeHeadersForResponse(response.headers);
  // Node's client has not unpacked this body.
  const encoding = response.headers["content-encoding"];
  if (encoding) headers["content-encoding"] = encoding;
  headers["content-length"] = String(body.length);
  closeWithReply(socket, `${response.statusCode ?? 502} ${response.statusMessage || BRIDGE_FAILED}`, headers, body);
}

function writeUpgradeError(socket: Duplex, status: number, message: string): void {
  const body = Buffer.from(JSON.stringify({ code: "desktop_websocket_proxy_failed", message }));
  const headers = { "Content-Type": "application/json", "Content-Length": String(body.length), Connection: "close" };
  closeWithReply(socket, `${status} ${message}`, headers, body);
}

function closeWithReply(socket: Duplex, status: string, headers: HeaderRecord, body: Buffer): void {
  if (socket.destroyed) return;
  const lines = Object.entries(headers).map(([name, value]) => `${name}: ${value}`);
  socket.end(Buffer.concat([httpHead(`HTTP/1.1 ${status}`, lines), body]), () => socket.destroy());
}

function httpHead(statusLine: string, headerLines: string[]): Buffer {
  return Buffer.from([statusLine, ...headerLines, "", ""].join("\r\n"), "latin1");
}
