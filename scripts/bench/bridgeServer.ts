// The server behind the bridge, in a process of its own. It does next to no work, so that the bridge's share is not hidden.
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { pipeline, Readable } from "node:stream";

const MEGABYTE = randomBytes(1e6);
const SMALL_REPLY = JSON.stringify({
  items: Array.from({ length: 10 }, (_, id) => ({ id, body: "Привет! ".repeat(6) })),
});

/** In a window of the host it reports the bridge's address. */
const PAGE = `<script>if (window.velmoDesktop) fetch("/bridge?address=" + velmoDesktop.apiBaseUrl)</script>`;

const CORS = {
  "access-control-allow-origin": "*",
  "access-control-allow-headers": "authorization",
  "access-control-max-age": "7200",
};

const server = createServer({ keepAliveTimeout: 120_000 }, (request, reply) => {
  const { pathname, searchParams } = new URL(request.url ?? "", "http://server");
  const start = (type: string) => reply.writeHead(200, { ...CORS, "content-type": type, "cache-control": "no-store" });
  if (request.method === "OPTIONS") return reply.writeHead(204, CORS).end();
  if (pathname === "/v1/small") return start("application/json").end(SMALL_REPLY);
  if (pathname === "/v1/file") {
    const chunks = Array.from({ length: Number(searchParams.get("megabytes")) }, () => MEGABYTE);
    // A transfer that breaks off shows in the size that the page counts.
    return pipeline(Readable.from(chunks), start("application/octet-stream"), () => {});
  }
  if (pathname === "/bridge") process.send?.(searchParams.get("address"));
  start("text/html").end(PAGE);
});
await once(server.listen(0, "127.0.0.1"), "listening");
process.send?.((server.address() as AddressInfo).port);
process.on("disconnect", () => process.exit());
