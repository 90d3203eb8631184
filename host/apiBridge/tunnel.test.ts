/*
 * Checks WebSocket upgrades through the local bridge over real sockets, then the tunnel alone over
 * in-memory streams and a faked clock. In the first group each test starts its own server and
 * bridge, sends a request head as raw text and reads the reply as raw bytes, so heads are compared
 * to the letter. The bridge's counters then show whether a connection was left behind. The second
 * group pushes data into either side by hand and moves the clock to the exact millisecond at which
 * the tunnel must close.
 */
import { once } from "node:events";
import type { IncomingMessage } from "node:http";
import { connect } from "node:net";
import { Duplex } from "node:stream";
import { buffer, text } from "node:stream/consumers";
import { gzipSync } from "node:zlib";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { createTestHost, recordingLog, serve } from "../testing/testHost.ts";
import { createBridgeActivity, getBridgeDiagnostics } from "./bridgeActivity.ts";
import { closeLocalApiBridgeServer, ensureLocalApiBridgeServer } from "./localApiBridge.ts";
import { connectTunnel } from "./tunnel.ts";

/**
 * Compared with toEqual, so a single count left above zero fails the test.
 */
const NOTHING_OPEN = { activeTunnels: 0, activeResponses: 0, pendingUpgrades: 0, queuedBytes: 0 };

describe("an upgrade", () => {
  async function startBridge() {
    const { server, origin } = await serve();
    const log = recordingLog();
    const host = createTestHost({ VELMO_DESKTOP_API_ORIGIN: origin }, { log });
    const port = Number(new URL(await ensureLocalApiBridgeServer(host)).port);
    onTestFinished(() => closeLocalApiBridgeServer(host));
    const arrival = once(server, "upgrade") as Promise<[IncomingMessage, Duplex]>;
    // An upgraded socket belongs to the test: without an error listener a reset would be thrown as
    // an uncaught error, and an HTTP server's socket stays half open until its own side is ended
    // too.
    void arrival.then(([, socket]) => socket.on("error", () => {}).on("end", () => socket.end()));

    // The early bytes go out in the same write as the head, right after its blank line. The caller
    // text replaces the Host line as well, so whoever passes it must include one.
    function upgrade(path: string, early = "", caller = "Host: 127.0.0.1") {
      const socket = connect(port, "127.0.0.1");
      const headers = `${caller}\r\nConnection: Upgrade\r\nUpgrade: websocket\r\nSec-WebSocket-Key: key`;
      socket.write(`GET ${path} HTTP/1.1\r\n${headers}\r\n\r\n${early}`);
      return socket;
    }
    const diagnostics = () => getBridgeDiagnostics(host.bridgeActivity);
    return { host, origin, log, arrival, upgrade, diagnostics };
  }

  test("is joined to the server, and bytes that came with either head go first", async () => {
    const { origin, arrival, upgrade, diagnostics } = await startBridge();
    const caller = upgrade("/api/v1/realtime?token=t", "early;");
    const [request, server] = await arrival;
    // The "/api" prefix is gone, the query is kept, and Origin and Host name the server instead of
    // the bridge. The handshake key passes unchanged.
    expect(request).toMatchObject({
      url: "/v1/realtime?token=t",
      headers: { origin, host: new URL(origin).host, "sec-websocket-key": "key" },
    });

    // The header that appears twice shows that repeated lines are neither merged nor dropped.
    // "hello;" shares the write with the head, as early data from the server would.
    const answer = "HTTP/1.1 101 OK\r\nUpgrade: websocket\r\nConnection: Upgrade\r\nX-A: 1\r\nX-A: 2\r\n\r\nhello;";
    server.write(answer);
    server.pipe(server);
    // Waiting for the open tunnel makes sure that "late" travels through it and not with the
    // request head.
    await expect.poll(diagnostics).toMatchObject({ activeTunnels: 1, pendingUpgrades: 0 });
    // The server echoes what it receives. So its own "hello;" comes first, then "early;" from the
    // caller's head, then "late"; ending the caller lets the echo end, which completes the text.
    expect(await text(caller.end("late"))).toBe(`${answer}early;late`);
    await expect.poll(diagnostics).toEqual(NOTHING_OPEN);
  });

  test("that the server refuses comes back as the server sent it, still readable when packed", async () => {
    const { arrival, upgrade, diagnostics } = await startBridge();
    const received = buffer(upgrade("/api/v1/realtime"));
    const [, server] = await arrival;
    const body = gzipSync('{"code":"expired"}');
    // The head gives no length, so only the end of the connection marks the end of the body. The
    // bridge has to read it all before it can state the content-length expected below.
    server.write("HTTP/1.1 401 Unauthorized\r\nContent-Encoding: gzip\r\n\r\n");
    server.end(body);
    // The body stays packed, so the content-encoding line must survive or the caller could not
    // read it. Bytes are compared because gzip data is not valid text.
    const head = `HTTP/1.1 401 Unauthorized\r\ncontent-encoding: gzip\r\ncontent-length: ${body.length}\r\n\r\n`;
    expect(await received).toEqual(Buffer.concat([Buffer.from(head), body]));
    expect(diagnostics()).toEqual(NOTHING_OPEN);
  });

  test("that fails gets a coded reply, and leaves no count and no token behind", async () => {
    const { host, log, upgrade, diagnostics } = await startBridge();
    const status = async (path: string) => {
      const reply = await text(upgrade(path));
      expect(reply).toContain('"code":"desktop_websocket_proxy_failed"');
      return reply.split("\r\n")[0];
    };
    // Set after the bridge has started, so the limit has to be read for each request. It keeps the
    // unanswered path below short.
    host.settings.DESKTOP_BRIDGE_REQUEST_TIMEOUT_MS = 30;
    // The paths fail in different ways: the first is no bridge path, the second holds %E0, which
    // is an incomplete UTF-8 sequence, and the third gets no answer within 30 ms.
    expect(await status("/asset")).toBe("HTTP/1.1 404 Unknown desktop websocket bridge path.");
    expect(await status("/api/%E0?token=secret")).toBe("HTTP/1.1 502 Desktop websocket bridge failed.");
    expect(await status("/api/silent?token=secret")).toBe("HTTP/1.1 504 Desktop websocket bridge failed.");
    // Comes last because the flag stays set and would fail the requests above before their own
    // errors could show.
    host.serverSwitchInProgress = true;
    expect(await status("/api/v1/realtime")).toBe("HTTP/1.1 502 Server identity unavailable.");
    expect(diagnostics()).toEqual(NOTHING_OPEN);
    // Two of the failed paths carried the token in their query, so this covers both the 502 and
    // the 504.
    expect(log.lines.join()).not.toContain("secret");
  });

  test("of a foreign site never reaches the server", async () => {
    const { host, upgrade } = await startBridge();
    const path = "/api/v1/realtime";
    const answered = async (caller: string) => (await text(upgrade(path, "", caller))).split(" ")[1];
    expect(await answered("Host: rebound.example")).toBe("403");
    expect(await answered("Host: 127.0.0.1\r\nOrigin: https://other.example")).toBe("403");
    host.settings.DESKTOP_BRIDGE_REQUEST_TIMEOUT_MS = 30;
    // Nobody answers this upgrade, so 504 instead of 403 shows that the origin was accepted and
    // the request went on until the 30 ms ran out.
    expect(await answered("Host: 127.0.0.1\r\nOrigin: app://renderer")).toBe("504");
  });

  test("is given up at once when the caller leaves", async () => {
    const { arrival, upgrade, diagnostics } = await startBridge();
    const caller = upgrade("/api/v1/realtime");
    await arrival;
    // The server has the request by now but hasn't answered, so the upgrade counts as pending and
    // not yet as a tunnel.
    expect(diagnostics().pendingUpgrades).toBe(1);
    caller.destroy();
    await expect.poll(diagnostics).toEqual(NOTHING_OPEN);
  });
});

describe("a tunnel", () => {
  // Only the two timeout functions are faked. setImmediate has to stay real, since the streams
  // need a real turn of the event loop to emit what was pushed.
  function openTunnel() {
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    onTestFinished(() => void vi.useRealTimers());
    const socket = () => new Duplex({ read() {}, write: (_chunk, _encoding, done) => done() });
    const [client, server] = [socket(), socket()];
    connectTunnel(createBridgeActivity(), client, server);
    // Pushes data into one side, or ends that side with null, lets the stream events fire, and
    // only then moves the clock. The other way round, the time would pass before the tunnel had
    // seen the data.
    async function after(ms: number, side: Duplex, data: string | null) {
      side.push(data);
      await new Promise(setImmediate);
      vi.advanceTimersByTime(ms);
      return client.destroyed && server.destroyed ? "closed" : "open";
    }
    return { client, server, after };
  }

  test("is kept alive by the server's data only", async () => {
    const { client, server, after } = openTunnel();
    // Three beats make 180,000 ms, far beyond the 70,000 ms idle limit, so each ping must have
    // restarted it.
    for (let beat = 0; beat < 3; beat++) expect(await after(60_000, server, "ping")).toBe("open");
    // The last ping is already 60,000 ms old. The 10,000 ms added here reach the limit exactly,
    // because the client's data doesn't restart it.
    expect(await after(10_000, client, "typing")).toBe("closed");
  });

  test("ends two seconds after one side did, whatever the other still sends", async () => {
    const { client, server, after } = openTunnel();
    // The end of the client replaces the idle timer with the 2000 ms grace period. One more
    // millisecond completes it, although the server has just sent data.
    expect(await after(1999, client, null)).toBe("open");
    expect(await after(1, server, "more")).toBe("closed");
  });
});
