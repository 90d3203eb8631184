import type { Protocol } from "electron";
import { stat } from "node:fs/promises";
import { join, resolve, sep } from "node:path";
import { pathToFileURL } from "node:url";
import { apiTarget, decodePath, isApiPath } from "../apiBridge/apiPath.ts";
import { getBridgeRequestTimeoutMs, type HeaderRecord, toProxyHeaders } from "../apiBridge/headers.ts";
import { createBridgeAbortController, type ProgressTimer } from "../apiBridge/progressTimer.ts";
import { callUpstream, describeFailure, mayHaveBody, withoutQuery } from "../apiBridge/upstream.ts";
import type { HostState } from "../hostState.ts";
import { APP_SCHEME, rendererDistDir } from "./pageAddresses.ts";

export function registerRendererProtocol(host: HostState, protocol: Protocol): void {
  protocol.handle(APP_SCHEME, (request) => handlePageRequest(host, request));
}

/** Serves the client's files, and passes "/api" on to the server. */
export async function handlePageRequest(host: HostState, request: Request): Promise<Response> {
  const url = new URL(request.url);
  const path = decodePath(url);
  if (path === null) return Response.json({ code: "bad_request", message: "Malformed request URL." }, { status: 400 });
  if (isApiPath(path)) return proxyApiRequest(host, request, apiTarget(host.profile.apiOrigin, path, url.search));
  return host.fetch(pathToFileURL(await findClientFile(rendererDistDir(host.appDir), path)).href);
}

/** Whatever is not a file inside the folder is one of the client's routes, and gets the index page. */
async function findClientFile(folder: string, path: string): Promise<string> {
  const file = resolve(folder, `.${path}`);
  const found = file.startsWith(folder + sep) && (await stat(file).catch(() => null))?.isFile();
  return found ? file : join(folder, "index.html");
}

async function proxyApiRequest(host: HostState, request: Request, target: URL): Promise<Response> {
  const { method } = request;
  const logged = { target: withoutQuery(target), method };
  let timer: ProgressTimer | undefined;
  try {
    const body = mayHaveBody(method) ? new Uint8Array(await request.arrayBuffer()) : null;
    const timeoutMs = getBridgeRequestTimeoutMs(request.headers, host.settings);
    timer = createBridgeAbortController("Desktop app protocol API request", timeoutMs);
    const call = { target, method, headers: toProxyHeaders(request.headers), body };
    const { response, headers } = await callUpstream(host, call, timer);

    const { status, statusText } = response;
    if (!response.ok) {
      host.log.warn("[desktop-api-proxy] upstream returned error status", { ...logged, status, statusText });
    }
    const stream = response.body && method !== "HEAD" ? pulledBody(response.body, timer) : null;
    if (!stream) timer.cleanup();
    return new Response(stream, { status, statusText, headers: toHeaderList(headers) });
  } catch (error) {
    timer?.cleanup();
    const { status, code, message } = describeFailure(error, "Desktop API proxy failed.");
    host.log.warn("[desktop-api-proxy] request failed", { ...logged, message });
    return Response.json({ code, message }, { status });
  }
}

/** Reads one chunk from the server for each that the page asks for. */
function pulledBody(body: ReadableStream<Uint8Array>, timer: ProgressTimer): ReadableStream<Uint8Array> {
  const reader = body.getReader();
  return new ReadableStream(
    {
      async pull(controller) {
        try {
          const { done, value } = await reader.read();
          if (done) {
            timer.cleanup();
            return controller.close();
          }
          timer.progress();
          controller.enqueue(value);
        } catch (error) {
          timer.cleanup();
          controller.error(error);
        }
      },
      async cancel() {
        timer.abort("Desktop protocol client disconnected.");
        timer.cleanup();
        // The abort may already have failed the reader.
        await reader.cancel().catch(() => {});
      },
    },
    { highWaterMark: 0 },
  );
}

function toHeaderList(headers: HeaderRecord): [string, string][] {
  return Object.entries(headers).flatMap(([name, values]) =>
    [values].flat().map((value): [string, string] => [name, value]),
  );
}
