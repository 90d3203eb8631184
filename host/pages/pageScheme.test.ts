import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test, vi } from "vitest";
import type { HostFetch } from "../hostState.ts";
import { createTestHost, SERVER } from "../testing/testHost.ts";
import { handlePageRequest } from "./pageScheme.ts";

function schemeWith(fetch: HostFetch) {
  const host = createTestHost({ VELMO_DESKTOP_API_ORIGIN: SERVER.origin }, { fetch });
  const load = (path: string, init?: RequestInit) =>
    handlePageRequest(host, new Request(`app://renderer${path}`, init));
  return { host, load };
}

test("the client's files are served, and every other path gets the index page", async () => {
  const { host, load } = schemeWith(async (url) => new Response(readFileSync(new URL(url))));
  for (const name of ["renderer-dist/index.html", "renderer-dist/assets/шрифт.woff2", "renderer-dist-old/secret"]) {
    mkdirSync(dirname(join(host.appDir, name)), { recursive: true });
    writeFileSync(join(host.appDir, name), name);
  }
  expect(await (await load("/assets/шрифт.woff2?v=1")).text()).toBe("renderer-dist/assets/шрифт.woff2");
  for (const path of ["/", "/assets", "/room-controller", "/..%2Frenderer-dist-old%2Fsecret", "/a%00"]) {
    expect(await (await load(path)).text(), path).toBe("renderer-dist/index.html");
  }
  expect((await load("/%E0")).status).toBe(400);
});

test("an API reply is pulled from the server as the page reads it, and dropped when the page stops", async () => {
  const source = { pull: vi.fn((stream) => stream.enqueue(new Uint8Array(1))), cancel: vi.fn() };
  const fetch = vi.fn<HostFetch>(async () => new Response(new ReadableStream(source, { highWaterMark: 0 })));
  const reply = await schemeWith(fetch).load("/api/v1/export?all", { method: "POST", body: "{}" });
  const [url, init] = fetch.mock.lastCall ?? [];
  expect([url, new Headers(init?.headers).get("origin")]).toEqual([`${SERVER.origin}/v1/export?all`, SERVER.origin]);

  const reader = reply.body?.getReader();
  await reader?.read();
  await reader?.cancel();
  expect([source.pull.mock.calls.length, source.cancel.mock.calls.length, init?.signal?.aborted]).toEqual([1, 1, true]);
});

test("a call that fails is answered with a coded error", async () => {
  const reply = await schemeWith(() => Promise.reject(new Error("net::ERR_FAILED"))).load("/api/v1/me");
  expect([reply.status, await reply.json()]).toEqual([
    502,
    { code: "desktop_proxy_failed", message: "net::ERR_FAILED" },
  ]);
});
