/*
 * Answers a request from a local file, directly through Node's HTTP modules, or through `fetch`,
 * depending on the address and the options. The direct path wraps the incoming message in a
 * `Response` whose body is unpacked and pulled on demand. Errors before the response and errors
 * while its body is read both pass through `explain`, so the caller gets the same wording for
 * either.
 */
import { readFile } from "node:fs/promises";
import http, { type IncomingMessage } from "node:http";
import https from "node:https";
import { pipeline, type Readable } from "node:stream";
import { fileURLToPath } from "node:url";
import { createGunzip } from "node:zlib";
import { guessMimeType } from "../../../shared/mimeTypes.ts";
import { asRecord, asText } from "../../../shared/untrusted.ts";

/**
 * The first match counts. ERR_TLS_CERT_ALTNAME_INVALID contains both CERT and TLS, and is a
 * certificate error because that row comes first.
 */
const NETWORK_ERRORS: [code: RegExp, name: string][] = [
  [/^ECONNREFUSED$/, "CONNECTION_REFUSED"],
  [/^(ENOTFOUND|EAI_AGAIN)$/, "NAME_NOT_RESOLVED"],
  [/^(ECONNRESET|EPIPE|UND_ERR_SOCKET)$/, "CONNECTION_RESET"],
  [/CERT|SIGNATURE/, "CERT_AUTHORITY_INVALID"],
  [/SSL|TLS|^EPROTO$/, "SSL_PROTOCOL_ERROR"],
  [/^ENOENT$/, "FILE_NOT_FOUND"],
];

/** Node's network stack, not the system's: it knows neither the system's proxies nor its certificates. */
export async function hostFetch(url: string, init: RequestInit = {}): Promise<Response> {
  try {
    // Awaited here and below, since a promise returned as it is would reject outside this `try`
    // and miss `explain`.
    if (url.startsWith("file:")) return await readLocalFile(fileURLToPath(url));
    // The direct path can neither follow a redirect nor send a text, form or stream body, so such
    // calls go to `fetch`.
    const isPlainCall = init.redirect === "error" && (!init.body || init.body instanceof Uint8Array);
    return await (isPlainCall ? callDirectly(url, init) : fetch(url, init));
  } catch (error) {
    throw explain(error, init);
  }
}

/** Node's `fetch` needs longer for a call than the whole bridge around it, and most calls use little of it. */
async function callDirectly(url: string, init: RequestInit): Promise<Response> {
  const { method = "GET", body, signal } = init;
  const given = init.headers instanceof Headers ? init.headers : new Headers(init.headers);
  // Comes last to replace a value given by the caller, because gzip is the only encoding that
  // `unpacked` can undo. `Headers` has already put the names in lower case, so the keys do match.
  const headers = { ...Object.fromEntries(given), "accept-encoding": "gzip" };
  if (body) Object.assign(headers, { "content-length": (body as Uint8Array).byteLength });
  const reply = await new Promise<IncomingMessage>((resolve, reject) => {
    const options = { method, headers, signal: signal ?? undefined };
    (url.startsWith("https:") ? https : http).request(url, options, resolve).on("error", reject).end(body);
  });

  const { statusCode: status = 0, statusMessage: statusText, rawHeaders } = reply;
  // The `Response` constructor throws when one of these statuses comes with a body, and a reply to
  // HEAD has none.
  const hasBody = method !== "HEAD" && ![204, 205, 304].includes(status);
  if (reply.headers.location && [301, 302, 303, 307, 308].includes(status)) {
    reply.destroy();
    throw new Error("A redirect was refused");
  }
  // A reply that nobody reads would hold on to its connection, so it is drained.
  if (!hasBody) reply.resume();
  const response = new Response(hasBody ? webStream(unpacked(reply), init) : null, { status, statusText });
  // Names and values alternate in `rawHeaders`, hence the step of 2. A header that was sent twice
  // is appended twice.
  for (let index = 0; index < rawHeaders.length; index += 2) {
    response.headers.append(rawHeaders[index] ?? "", rawHeaders[index + 1] ?? "");
  }
  return response;
}

/** A failure of either stream reaches the reader through the last one. */
function unpacked(reply: IncomingMessage): Readable {
  return reply.headers["content-encoding"] === "gzip" ? pipeline(reply, createGunzip(), () => {}) : reply;
}

/** Reads only when it is read. */
function webStream(source: Readable, init: RequestInit): ReadableStream<Uint8Array> {
  const chunks = source[Symbol.asyncIterator]();
  const pull = async (controller: ReadableStreamDefaultController<Uint8Array>) => {
    try {
      const { done, value } = await chunks.next();
      if (done) controller.close();
      else controller.enqueue(value);
    } catch (error) {
      controller.error(explain(error, init));
    }
  };
  // The default mark of 1 would pull a first chunk before anyone asks for it.
  return new ReadableStream({ pull, cancel: () => void source.destroy() }, { highWaterMark: 0 });
}

async function readLocalFile(path: string): Promise<Response> {
  return new Response(await readFile(path), { headers: { "content-type": guessMimeType(path) } });
}

/** In Chromium's words, by which the host tells one failure from another. */
function explain(error: unknown, { signal }: RequestInit): unknown {
  // An abort also surfaces as an error of the request or stream, so it is checked first and the
  // caller gets back its own reason.
  if (signal?.aborted) return signal.reason;
  // `fetch` puts the network error in `cause`, while `node:http` errors carry the code themselves.
  // ECONNREFUSED becomes net::ERR_CONNECTION_REFUSED, and the refused redirect, which has no code,
  // becomes net::ERR_FAILED.
  const code = asText(asRecord(asRecord(error).cause ?? error).code);
  const [, name = "FAILED"] = NETWORK_ERRORS.find(([pattern]) => pattern.test(code)) ?? [];
  return new Error(`net::ERR_${name}`, { cause: error });
}
