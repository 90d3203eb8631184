import { once } from "node:events";
import { writeFileSync } from "node:fs";
import { type IncomingMessage, type OutgoingHttpHeaders, request, type RequestListener } from "node:http";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { gzipSync } from "node:zlib";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import type { HostFetch } from "../hostState.ts";
import { createTestHost, DISCOVERY, recordingLog, serve, SERVER } from "../testing/testHost.ts";
import { ASSET_KEY_HEADER, assetKey } from "./assetKey.ts";
import { closeLocalApiBridgeServer, ensureLocalApiBridgeServer } from "./localApiBridge.ts";

const PAGE = "app://renderer";

interface Call {
  method?: string;
  headers?: OutgoingHttpHeaders;
  body?: string;
}

const echo: RequestListener = async (incoming, reply) => {
  const { method, url, headers } = incoming;
  reply.end(JSON.stringify({ method, url, headers, body: await text(incoming) }));
};

async function startBridge(listener = echo, env = {}) {
  const { origin } = await serve(listener);
  const log = recordingLog();
  // Other sites are all played by the one test server.
  const network = vi.fn<HostFetch>((url, init) => fetch(url.replace(/^https:\/\/[^/]+/, origin), init));
  const host = createTestHost({ VELMO_DESKTOP_API_ORIGIN: origin, ...env }, { log, fetch: network });
  host.desktopAuthToken = "secret";
  const { hostname, port } = new URL(await ensureLocalApiBridgeServer(host));
  onTestFinished(() => closeLocalApiBridgeServer(host));

  async function open(path: string, { body, ...options }: Call = {}): Promise<IncomingMessage> {
    const outgoing = request({ hostname, port, path, agent: false, ...options });
    if (body) outgoing.write(body);
    return (await once(outgoing.end(), "response"))[0];
  }
  async function call(path: string, options?: Call) {
    const reply = await open(path, options);
    const body = await text(reply);
    return { status: reply.statusCode, headers: reply.headers, json: body ? JSON.parse(body) : null };
  }
  return { host, origin, log, network, open, call };
}

const asset = (address: string) => `/asset?path=${encodeURIComponent(address)}`;

describe("the API route", () => {
  test("keeps every path on the server's own origin", async () => {
    const { call, network, origin } = await startBridge();
    for (const [path, upstream] of [
      ["/api", "/"],
      ["/api/v1/conversations?q=a%20b&x", "/v1/conversations?q=a%20b&x"],
      ["/api/v1/a%2Fb%3Fc", "/v1/a/b%3Fc"],
      ["/api//other.example/x", "//other.example/x"],
      ["/api/%5Cother.example/x", "//other.example/x"],
    ] as const) {
      await call(path);
      expect(network.mock.lastCall?.[0]).toBe(origin + upstream);
    }
  });

  test("forwards body and token, but nothing that describes the browser or the bridge", async () => {
    const { call, origin } = await startBridge();
    const dropped = {
      cookie: "a=1",
      referer: PAGE,
      "sec-ch-ua": "x",
      "proxy-x": "x",
      "x-velmo-bridge-timeout-ms": "1",
    };
    const headers = { ...dropped, origin: PAGE, authorization: "Bearer own" };
    const { json } = await call("/api/v1/messages", { method: "POST", headers, body: "привет" });
    expect(json).toMatchObject({ method: "POST", body: "привет", headers: { origin, authorization: "Bearer own" } });
    expect(Object.keys(dropped).filter((name) => name in json.headers)).toEqual([]);
    expect((await call("/api/v1/me")).json.headers.authorization).toBeUndefined();
  });

  test("passes a refusal on unpacked, and keeps its text and the query out of the log", async () => {
    const { call, log } = await startBridge((_incoming, reply) => {
      reply.writeHead(429, { "content-encoding": "gzip", "retry-after": "7" }).end(gzipSync('{"message":"private"}'));
    });
    const { status, headers, json } = await call("/api/v1/search?q=private");
    expect([status, headers["retry-after"], headers["content-encoding"]]).toEqual([429, "7", undefined]);
    expect(json).toEqual({ message: "private" });
    expect(log.lines.join()).toContain("upstream returned error status");
    expect(log.lines.join()).not.toContain("private");
  });

  test("answers what it cannot forward with a coded error that the page can read", async () => {
    const listener: RequestListener = ({ url }, reply) => {
      if (url === "/moved") reply.writeHead(302, { location: "/other" }).end();
    };
    const { call, host } = await startBridge(listener);
    const cases = [
      ["/apix", 404, "not_found"],
      ["/asset/x", 404, "not_found"],
      ["/api/%E0%A4%A", 400, "bad_request"],
      ["/api/moved", 502, "desktop_proxy_failed"],
      [asset("http://other.example/a.png"), 502, "desktop_proxy_failed"],
      [asset("file:///etc/passwd"), 502, "desktop_proxy_failed"],
      ["/api/silent", 504, "desktop_proxy_timeout"],
    ] as const;
    for (const [path, status, code] of cases) {
      if (status === 504) host.settings.DESKTOP_BRIDGE_REQUEST_TIMEOUT_MS = 30;
      const reply = await call(path, { headers: { origin: PAGE } });
      expect(reply, path).toMatchObject({ status, json: { code }, headers: { "access-control-allow-origin": PAGE } });
    }
  });

  test("sends nothing until the selected server has confirmed who it is, and then asks no more", async () => {
    const seen: unknown[] = [];
    let instance_id = "11111111-1111-1111-1111-111111111111";
    const { call, host, origin } = await startBridge(({ url }, reply) => {
      seen.push(url);
      reply.setHeader("content-type", "application/json").end(JSON.stringify({ ...DISCOVERY, instance_id }));
    });
    host.profile.selectedServer = { ...SERVER, origin };
    expect((await call("/api/a")).json.message).toBe("Server identity changed; sign out and select the server again");
    instance_id = SERVER.instanceId;
    await Promise.all([call("/api/b"), call("/api/b")]);
    host.serverSwitchInProgress = true;
    expect((await call("/api/c")).json.message).toBe("Server change in progress");
    expect(seen).toEqual(["/.well-known/velmo", "/.well-known/velmo", "/b", "/b"]);
  });
});

test("the asset route lends the token only with the key of that path, for reading from the user's own server", async () => {
  const { call, host, origin, log } = await startBridge();
  const keyOf = (path: string) => assetKey(host, new URL(path, host.localApiBridgeOrigin)) ?? "";
  const keyed = (path: string) => `${path}&key=${keyOf(path)}`;
  const bare = asset("/v1/attachments/1?size=s&access_token=leaked");
  const own = keyed(bare);
  const cases: [string, Call, string?][] = [
    [own, {}, "Bearer secret"],
    [bare, { headers: { [ASSET_KEY_HEADER]: keyOf(bare) } }, "Bearer secret"],
    [bare, {}],
    [bare, { headers: { origin: PAGE } }],
    [`${asset("/v1/conversations")}&key=${keyOf(bare)}`, {}],
    [keyed(asset(`${origin}/a.png`)), { headers: { origin: PAGE, authorization: "Bearer forged" } }, "Bearer secret"],
    [own, { method: "DELETE" }],
    [own, { method: "POST", headers: { origin: PAGE } }],
    [own, { headers: { origin: "https://other.example" } }],
    [own, { headers: { origin: "null" } }],
    [own, { headers: { host: "localhost" } }],
    [keyed(asset("https://cdn.example/a.png")), { headers: { authorization: "Bearer own" } }],
  ];
  for (const [path, options, authorization] of cases) {
    const { headers } = (await call(path, options)).json;
    expect([headers.authorization, headers[ASSET_KEY_HEADER]], JSON.stringify([path, options])).toEqual([
      authorization,
      undefined,
    ]);
  }
  host.desktopAuthToken = "";
  const { json } = await call(own);
  expect([json.url, json.headers.authorization]).toEqual(["/v1/attachments/1?size=s", undefined]);
  expect(log.lines.join()).not.toMatch(/secret|leaked/);
});

test("the bridge comes back at its last address, unless somebody else is there", async () => {
  const { host } = await startBridge();
  const first = host.localApiBridgeOrigin;
  const restart = () => {
    closeLocalApiBridgeServer(host);
    return ensureLocalApiBridgeServer(host);
  };
  expect(await restart()).toBe(first);
  const other = await serve();
  writeFileSync(join(host.profile.userDataDir, "bridge-port"), new URL(other.origin).port);
  const next = await restart();
  expect(next).not.toBe(other.origin);
  expect(await restart()).toBe(next);
});

test("a foreign site can neither send through the bridge nor read with a name that resolves to it", async () => {
  const { call, network } = await startBridge();
  const cases: [string, Call][] = [
    ["/api/v1/me", { headers: { host: "rebound.example:80" } }],
    [asset("https://intranet.example/"), { headers: { host: "rebound.example:80" } }],
    ["/api/v1/auth/request-otp", { method: "POST", headers: { origin: "https://other.example" }, body: "{}" }],
    ["/api/v1/auth/request-otp", { method: "POST", headers: { origin: "null" }, body: "{}" }],
  ];
  for (const [path, options] of cases) expect((await call(path, options)).status, JSON.stringify(options)).toBe(403);
  expect(network).not.toHaveBeenCalled();
});

test("a reply cannot lift the sandbox of a cached document, and a PDF gets none", async () => {
  const { call } = await startBridge(({ url = "" }, reply) => {
    reply.writeHead(Number.parseInt(url.slice(1)), { "content-type": "text/html", "content-security-policy": "own" });
    reply.end();
  });
  for (const [name, type, policy] of [
    ["200", "text/html", "own, sandbox allow-same-origin allow-downloads"],
    ["304", undefined, undefined],
    ["206.pdf", "application/pdf", undefined],
  ]) {
    const { headers } = await call(asset(`https://evil.example/${name}`));
    expect([headers["content-type"], headers["content-security-policy"]]).toEqual([type, policy]);
  }
});

test("another site's picture is asked for without an origin, which would make it a CORS request", async () => {
  const { call } = await startBridge();
  expect((await call(asset("https://cdn.example/a.png"))).json.headers.origin).toBeUndefined();
});

test("only the host's pages may read replies, even when the server would allow anybody", async () => {
  const open: RequestListener = (_incoming, reply) => reply.setHeader("access-control-allow-origin", "*").end();
  const { call } = await startBridge(open, { VELMO_DESKTOP_DEV_SERVER_URL: "http://localhost:5173/" });
  const allowed = async (origin: string) =>
    (await call("/api", { headers: { origin } })).headers["access-control-allow-origin"];
  expect(await allowed("http://localhost:5173")).toBe("http://localhost:5173");
  expect(await allowed("https://other.example")).toBeUndefined();

  const headers = { origin: PAGE, "access-control-request-headers": "authorization,x-request-id,x-other" };
  const preflight = await call("/anywhere", { method: "OPTIONS", headers });
  expect(preflight.status).toBe(204);
  expect(preflight.headers["access-control-allow-headers"]).toMatch(/^authorization,.*,x-request-id$/);
});

describe("streaming", () => {
  test("a caller that stops reading stops the server, and one that leaves ends the upstream call", async () => {
    const chunk = Buffer.alloc(2 ** 20);
    const upstream = { sent: 0, closed: false };
    const { open, host } = await startBridge((_incoming, reply) => {
      const pump = () => {
        upstream.sent += 1;
        reply.write(chunk);
      };
      reply.setHeader("content-type", "video/mp4").on("drain", pump);
      reply.on("close", () => (upstream.closed = true));
      pump();
    });
    const download = await open(asset("/endless.mp4"));

    let before = -1;
    const hasStalled = () => before === (before = upstream.sent) || upstream.sent > 64;
    await vi.waitUntil(hasStalled, { interval: 150, timeout: 10_000 });
    // What has left the server lies in the buffers of two sockets, not in the host.
    expect(upstream.sent).toBeLessThan(64);
    expect(host.bridgeActivity.activeResponses).toBe(1);

    download.resume();
    await vi.waitUntil(() => upstream.sent > before + 4, 10_000);
    download.destroy();
    await vi.waitUntil(() => upstream.closed && host.bridgeActivity.activeResponses === 0, 10_000);
  });

  test("a file of any type may take longer than a request, and no other reply may", async () => {
    const { open, host } = await startBridge(({ url }, reply) => {
      if (url === "/file") reply.setHeader("content-disposition", "inline; filename*=UTF-8''archive.zip");
      reply.setHeader("content-type", "application/zip").write("first ");
      setTimeout(() => reply.end("last"), 2000);
    });
    host.settings.DESKTOP_BRIDGE_REQUEST_TIMEOUT_MS = 1000;
    const bodies = ["/file", "/report"].map(async (path) => text(await open(asset(path))));
    expect(await Promise.allSettled(bodies)).toMatchObject([{ value: "first last" }, { status: "rejected" }]);
  });

  test("a reply of many pieces arrives whole", async () => {
    const list = JSON.stringify(Array.from({ length: 5000 }, (_, index) => `Чат ${index}`));
    const { open } = await startBridge((_incoming, reply) => void reply.end(list));
    expect(await text(await open("/api/v1/conversations"))).toBe(list);
  });

  test("a reply that breaks off cuts the connection instead of looking complete", async () => {
    const broken = Promise.withResolvers<void>();
    const { open } = await startBridge((_incoming, reply) => {
      reply.write("half");
      void broken.promise.then(() => reply.destroy());
    });
    const reply = await open("/api/v1/export");
    broken.resolve();
    await expect(text(reply)).rejects.toThrow("aborted");
  });
});
