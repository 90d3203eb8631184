import { afterEach, expect, test, vi } from "vitest";
import type { CallConfig } from "../../../records/call.ts";
import { sendCallProblemReport, sendConnectivityCheckReport, type RecentCall } from "./callHelpReports.ts";
import { runConnectivityCheck } from "./connectivityCheck.ts";

const CALL: RecentCall = { id: "c1", kind: "direct", participants: 2, title: "Звонок" };
const POLICY = { diagnostics_version: 2, policy_version: 1, mode: "observe" };

afterEach(() => void vi.useRealTimers());

/** `candidates` are what each connection gathers in its turn; null ends the gathering. */
function startCheck(config: () => Promise<CallConfig>, candidates: (object | null)[][] = []) {
  const stop = new AbortController();
  const peers: { configuration: RTCConfiguration; isClosed: boolean }[] = [];
  const results = runConnectivityCheck({
    signal: stop.signal,
    config,
    progress: () => {},
    peer(configuration) {
      const gathered = candidates[peers.length] ?? [];
      const peer = { configuration, isClosed: false };
      expect(peers.every(({ isClosed }) => isClosed)).toBe(true);
      peers.push(peer);
      const events = new EventTarget();
      return Object.assign(events, {
        createDataChannel() {},
        createOffer: async () => ({}),
        async setLocalDescription() {
          for (const candidate of gathered)
            events.dispatchEvent(Object.assign(new Event("icecandidate"), { candidate }));
        },
        close: () => void (peer.isClosed = true),
      }) as unknown as RTCPeerConnection;
    },
  });
  const outcomes = results.then((found) => found.map(({ route, outcome }) => `${route} ${outcome}`));
  return { stop, peers, outcomes };
}

test("each route is tried alone with its own addresses, and only its own kind of candidate confirms it", async () => {
  vi.useFakeTimers();
  const urls = ["turn:u", "TURN:t?TRANSPORT=TCP", "turns:s", "turns:x?transport=udp", `turn:${"x".repeat(2048)}`];
  const { peers, outcomes } = startCheck(
    async () => ({ ice_servers: [{ urls: "stun:a" }, { urls, username: "me" }] }),
    [[{ type: "host" }, { type: "srflx" }], [{ type: "srflx" }, null], [{ candidate: "1 tcp 9 typ relay raddr" }], []],
  );
  await vi.advanceTimersByTimeAsync(8000);
  expect(await outcomes).toEqual([
    "api reachable",
    "stun reachable",
    "turn-udp failed",
    "turn-tcp reachable",
    "turn-tls failed",
  ]);
  expect(peers.map(({ configuration }) => configuration)).toEqual([
    { iceTransportPolicy: "all", iceServers: [{ urls: ["stun:a"] }] },
    ...urls.slice(0, 3).map((url) => ({ iceTransportPolicy: "relay", iceServers: [{ urls: [url], username: "me" }] })),
  ]);
});

test("a silent service ends the check; a stopped route is closed and leaves no result", async () => {
  expect(await startCheck(() => Promise.reject(new Error("offline"))).outcomes).toEqual(["api failed"]);

  const { stop, peers, outcomes } = startCheck(async () => ({ ice_servers: [{ urls: ["stun:a", "turn:b"] }] }));
  await expect.poll(() => peers.length).toBe(1);
  stop.abort();
  expect(await outcomes).toEqual(["api reachable"]);
  expect(peers).toMatchObject([{ isClosed: true }]);
});

test("nothing is reported where the server forbids it, but a server that cannot be asked stops nothing", async () => {
  const send = vi.fn(async (_batch: object) => {});
  const results = [30, 12].map((duration_ms) => ({ route: "stun", outcome: "failed", duration_ms }) as const);
  const forbidden = { platform: "web", send, readPolicy: async () => POLICY } as const;
  await expect(sendCallProblemReport(CALL, "not_heard", forbidden)).rejects.toThrow("feedback_unavailable");
  await sendConnectivityCheckReport(CALL, results, forbidden);
  expect(send).not.toHaveBeenCalled();

  const offline = { ...forbidden, readPolicy: () => Promise.reject(new TypeError("Failed to fetch")) };
  await sendCallProblemReport({ ...CALL, participants: 0 }, "not_heard", offline);
  await sendConnectivityCheckReport(CALL, results, offline);
  const [problem, check] = send.mock.calls.flat();
  expect(problem).toHaveProperty("events", [
    { sequence: 1, elapsed_ms: 0, event_type: "user_feedback", issue: "not_heard" },
  ]);
  expect(check).toMatchObject({ events: [{ elapsed_ms: 30 }, { sequence: 2, elapsed_ms: 42 }] });
});
