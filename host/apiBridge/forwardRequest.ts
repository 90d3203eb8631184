import { once } from "node:events";
import type { IncomingMessage, ServerResponse } from "node:http";
import type { HostState } from "../hostState.ts";
import { apiTarget, decodePath, isApiPath } from "./apiPath.ts";
import { routeAsset } from "./assetRoute.ts";
import { addLocalBridgeCorsHeaders, isFromForeignPage } from "./cors.ts";
import { getBridgeRequestTimeoutMs, sanitizeHeaderValue, toProxyHeaders } from "./headers.ts";
import { createBridgeAbortController, type ProgressTimer } from "./progressTimer.ts";
import {
  type BridgeFailure,
  callUpstream,
  describeFailure,
  mayHaveBody,
  type UpstreamCall,
  withoutQuery,
} from "./upstream.ts";

/** How long a page may remember a preflight. Without it nearly every call would cost two requests. */
const PREFLIGHT_MAX_AGE_SECONDS = "7200";

/** So that the next pieces of a file are read while the caller takes these. */
const MOST_WAITING_BYTES = 512 * 1024;

/** Never throws: every outcome is a reply or a cut connection. */
export async function handleLocalApiBridgeRequest(
  host: HostState,
  request: IncomingMessage,
  reply: ServerResponse,
): Promise<void> {
  const refuse = ({ status, code, message }: BridgeFailure) => {
    reply.writeHead(status, addLocalBridgeCorsHeaders(host, request, { "content-type": "application/json" }));
    reply.end(JSON.stringify({ code, message }));
  };
  // A caller that went away shows as "close", which ends the upstream call.
  reply.on("error", () => {});

  const { method = "GET" } = request;
  if (!request.url) return refuse({ status: 400, code: "bad_request", message: "Missing request URL." });
  if (isFromForeignPage(host, request, method === "OPTIONS" || !mayHaveBody(method))) {
    return refuse({ status: 403, code: "forbidden", message: "The desktop API bridge serves its own pages only." });
  }
  if (method === "OPTIONS") {
    const headers = { "access-control-max-age": PREFLIGHT_MAX_AGE_SECONDS };
    return void reply.writeHead(204, addLocalBridgeCorsHeaders(host, request, headers)).end();
  }
  const url = URL.parse(request.url, "http://127.0.0.1");
  const path = url && decodePath(url);
  if (!url || !path) return refuse({ status: 400, code: "bad_request", message: "Malformed request URL." });
  if (!isApiPath(path) && path !== "/asset") {
    return refuse({ status: 404, code: "not_found", message: "Unknown desktop API bridge path." });
  }

  try {
    const route = isApiPath(path)
      ? { target: apiTarget(host.profile.apiOrigin, path, url.search), headers: toProxyHeaders(request.headers) }
      : routeAsset(host, request, url);
    const body = mayHaveBody(method) ? await collectHttpRequestBody(request) : null;
    await forward(host, request, reply, { ...route, method, body });
  } catch (error) {
    const failure = describeFailure(error, "Desktop API bridge failed.");
    host.log.warn("[desktop-api-bridge] request failed", { method, path: url.pathname, message: failure.message });
    if (reply.headersSent) reply.destroy();
    else refuse(failure);
  }
}

/** A large file must not lie in memory twice, so its pieces go straight to their places. */
async function collectHttpRequestBody(request: IncomingMessage): Promise<Uint8Array<ArrayBuffer>> {
  const length = request.headers["content-length"];
  if (length === undefined) return Buffer.concat(await request.toArray());
  const body = Buffer.allocUnsafeSlow(Number(length));
  let filled = 0;
  for await (const piece of request as AsyncIterable<Buffer>) {
    body.set(piece, filled);
    filled += piece.length;
  }
  if (filled !== body.length) throw new Error("The request body is shorter than its stated length");
  return body;
}

async function forward(host: HostState, request: IncomingMessage, reply: ServerResponse, call: UpstreamCall) {
  const timeoutMs = getBridgeRequestTimeoutMs(request.headers, host.settings);
  const timer = createBridgeAbortController("Desktop API bridge request", timeoutMs);
  const onCallerGone = () => timer.abort("Desktop API bridge client disconnected.");
  reply.once("close", onCallerGone);
  try {
    const { response, headers } = await callUpstream(host, call, timer);
    const { status, statusText, body } = response;
    reply.writeHead(status, sanitizeHeaderValue(statusText), addLocalBridgeCorsHeaders(host, request, headers));
    const bodyBytes = body && call.method !== "HEAD" ? await streamBridgeResponse(host, body, reply, timer) : 0;
    reply.end();
    if (response.ok) return;
    const details = { target: withoutQuery(call.target), method: call.method, status, statusText, bodyBytes };
    host.log.warn("[desktop-api-bridge] upstream returned error status", details);
  } catch (error) {
    // Whatever went wrong, the server must not go on sending into nothing.
    timer.abort("Desktop API bridge failed.");
    throw error;
  } finally {
    timer.cleanup();
    reply.off("close", onCallerGone);
  }
}

/** Reads no faster than the caller does, so a file of any size costs a few chunks of memory. Returns its size. */
async function streamBridgeResponse(
  { bridgeActivity }: HostState,
  body: AsyncIterable<Uint8Array>,
  reply: ServerResponse,
  timer: ProgressTimer,
): Promise<number> {
  let bytes = 0;
  bridgeActivity.activeResponses += 1;
  try {
    for await (const chunk of body) {
      timer.progress();
      bytes += chunk.byteLength;
      reply.write(chunk);
      if (reply.writableLength > MOST_WAITING_BYTES) await once(reply, "drain", { signal: timer.signal });
    }
    return bytes;
  } finally {
    bridgeActivity.activeResponses -= 1;
  }
}
