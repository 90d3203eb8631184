/*
 * Tests `hostFetch` against real HTTP servers on the loopback address, a new one for each call.
 * `call` sets `redirect` to "error", which together with an absent or binary body selects the
 * direct path through `node:http`. The tests cover method, body and unpacking, then failures
 * before and during the body, and last an abort.
 */
import { once } from "node:events";
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { gzipSync } from "node:zlib";
import { expect, onTestFinished, test } from "vitest";
import { hostFetch } from "./hostFetch.ts";

async function call(answer: RequestListener, init: RequestInit = {}): Promise<Response> {
  const server = createServer(answer);
  await once(server.listen(0, "127.0.0.1"), "listening");
  // Some answers here never finish their reply, so open connections are cut as well. Otherwise
  // they would keep the server from closing.
  onTestFinished(() => server.close().closeAllConnections());
  return hostFetch(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`, { redirect: "error", ...init });
}

test("a body goes out whatever the method, and a packed reply comes back unpacked", async () => {
  const echo: RequestListener = async (request, reply) => {
    reply.writeHead(404, { "content-encoding": "gzip" }).end(gzipSync(Buffer.concat(await request.toArray())));
  };
  const response = await call(echo, { method: "DELETE", body: Buffer.from("привет") });
  expect([response.status, await response.text()]).toEqual([404, "привет"]);
});

test.each<[string, RequestListener, string]>([
  ["a redirect", (_request, reply) => reply.writeHead(302, { location: "/" }).end(), "net::ERR_FAILED"],
  ["a cut connection", (request) => request.destroy(), "net::ERR_CONNECTION_RESET"],
  ["half a body", (_request, reply) => reply.write("{", () => reply.destroy()), "net::ERR_CONNECTION_RESET"],
])("%s is a failure", async (_name, answer, message) => {
  // Reading the text belongs to the attempt, because half a body fails only after the response has
  // been handed over.
  await expect(call(answer).then((response) => response.text())).rejects.toThrow(message);
});

test("an abort fails a body that is under way with the caller's own reason", async () => {
  const control = new AbortController();
  const response = await call((_request, reply) => reply.write("{"), { signal: control.signal });
  const text = response.text();
  // The server never ends this reply, so it is the abort that settles `text`.
  control.abort(new Error("timed out"));
  await expect(text).rejects.toThrow("timed out");
});
