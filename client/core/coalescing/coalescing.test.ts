/*
 * Checks the three ways of sharing reads against a stub server and a fake clock: joining a request
 * in flight, waiting in a lane for the next one, and keeping a configuration for a time. Each test
 * counts the requests that reached the server, since sharing shows there and not in the replies.
 * The code under test holds its state in modules, so timers are run out after each test.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { getCallConfig, getCallConfigWithRetry } from "../calls/callConfig.ts";
import { setSessionRecoverySnapshot } from "../recovery/sessionRecovery.ts";
import { configureAuthRuntime } from "../requests/authRuntime.ts";
import { beginRecovery, stubServer } from "../testing/stubServer.ts";
import { dedupedGet } from "./InFlightReads.ts";
import { laneRequest } from "./RefreshLane.ts";

let server: ReturnType<typeof stubServer>;

beforeEach(() => {
  vi.useFakeTimers();
  server = stubServer();
});
afterEach(async () => {
  // Must come before the real clock returns: the refresh lane deletes its entries from a timer,
  // and one left behind would delay the next test's first run under the same key.
  await vi.runAllTimersAsync();
  vi.useRealTimers();
});

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
/**
 * Turns a rejection into a plain value, so that a failed read can be compared like a reply and
 * never counts as unhandled.
 */
const outcomeOf = (read: Promise<unknown>) => read.catch((error: unknown) => error);

function cancellable(read: typeof dedupedGet, token = "t") {
  const caller = new AbortController();
  return { leave: () => caller.abort("left"), outcome: outcomeOf(read("/v1/x", { token, signal: caller.signal })) };
}

describe("shared reads", () => {
  test("overlapping readers of one user share a request, which outlives one who leaves", async () => {
    const [first, second, stranger] = [cancellable(dedupedGet), cancellable(dedupedGet), cancellable(dedupedGet, "u")];
    // A shared run starts its task in a microtask, so the requests exist only after this.
    await pass(0);
    first.leave();
    // Two requests for three readers: index 0 is shared by the two with token "t", index 1 belongs
    // to "u".
    server.requests.forEach((request, index) => request.answer({ index }));
    expect(await Promise.all([first.outcome, second.outcome, stranger.outcome])).toEqual([
      "left",
      { index: 0 },
      { index: 1 },
    ]);

    // The same token and path as before, but that flight has settled, so a third request goes out.
    cancellable(dedupedGet);
    await pass(0);
    expect(server.requests).toHaveLength(3);
  });

  test("the last to leave aborts the request, and who comes right then gets a new one", async () => {
    const leaving = cancellable(dedupedGet);
    const abandoned = await server.next();
    leaving.leave();
    // Comes before the aborted run has settled and removed itself, so the old entry is still in
    // the map and must be passed over.
    const next = cancellable(dedupedGet);
    (await server.next()).answer({ fresh: true });
    expect(await next.outcome).toEqual({ fresh: true });
    expect(abandoned.init.signal?.aborted).toBe(true);
  });
});

describe("the refresh lane", () => {
  test.each([
    [30, 150],
    [400, 400],
  ])("after a run of %i ms, those who came meanwhile share one that starts at %i ms", async (runMs, startMs) => {
    // Starts at 0 ms, as a new lane has no delay to wait out. The next run needs both this one
    // settled and 150 ms since its start: ending at 30 it leaves 120 to wait, ending at 400 it
    // leaves none.
    const first = cancellable(laneRequest);
    await pass(10);
    const later = [cancellable(laneRequest), cancellable(laneRequest)];
    setTimeout(() => server.requests[0]?.answer({}, { status: 500 }), runMs - 10);
    // 10 ms have passed already, so this stops 1 ms short of the expected start.
    await pass(startMs - 11);
    expect(server.requests).toHaveLength(1);
    await pass(1);
    server.requests[1]?.answer({ run: 2 });
    // The first run's failure reaches its own reader and does not hold up the run behind it.
    expect(await Promise.all([first, ...later].map(({ outcome }) => outcome))).toMatchObject([
      { status: 500 },
      { run: 2 },
      { run: 2 },
    ]);
    expect(server.requests).toHaveLength(2);
  });

  test("an abandoned run is never sent, and the one behind it still waits its turn", async () => {
    cancellable(laneRequest);
    const running = await server.next();
    // Its only reader leaves, which aborts the pending run. The next caller therefore queues a new
    // one, whose wait still includes the request that is running.
    cancellable(laneRequest).leave();
    const behind = cancellable(laneRequest);
    // Far beyond the 150 ms delay, so what holds the third run back is the unanswered request.
    await pass(1000);
    expect(server.requests).toHaveLength(1);
    running.answer({});
    (await server.next()).answer({ run: 2 });
    expect(await behind.outcome).toEqual({ run: 2 });
  });

  test.each([
    ["Server changed before refresh", () => vi.stubGlobal("velmoDesktop", { apiBaseUrl: "http://other/api" })],
    ["Подтвердите корпоративный вход, чтобы продолжить.", () => [beginRecovery(), setSessionRecoverySnapshot(null)]],
  ])("a waiting run is not sent after a change: %s", async (message, change) => {
    const { outcome } = cancellable(laneRequest);
    // Called with no await in between, so the run is queued but its checks have not been made yet.
    // The second case also clears the recovery again: having had one is enough to stop the run.
    change();
    expect(await outcome).toMatchObject({ message });
    expect(server.requests).toEqual([]);
  });
});

describe("the call configuration", () => {
  // The default read begins as the arguments are evaluated, before the requests are counted. That
  // works because its request leaves only during `pass(0)`, and so counts as new.
  async function readAnswering(status: number, read = getCallConfig("t")) {
    const outcome = outcomeOf(read);
    const before = server.requests.length;
    await pass(0);
    server.requests[before]?.answer({ config: {} }, { status });
    await outcome;
    return server.requests.length > before ? "asked" : "kept";
  }

  test.each([
    [200, 60_000],
    [500, 5000],
  ])("an answer %i is kept for %i ms", async (status, keptMs) => {
    await readAnswering(status);
    await pass(keptMs - 1);
    // Reading at 1 ms before the end must not extend the lifetime, or the read 1 ms later would
    // still be "kept".
    expect(await readAnswering(status)).toBe("kept");
    await pass(1);
    expect(await readAnswering(status)).toBe("asked");
  });

  test("is asked for afresh just after a failure, when the network is back", async () => {
    await readAnswering(500);
    // No time has passed since the failure, which is still within its 5000 ms.
    expect(await readAnswering(200, getCallConfigWithRetry("t", undefined, true))).toBe("asked");
  });

  test("is not kept for another token, nor past a change of the account", async () => {
    await readAnswering(200);
    expect(await readAnswering(200, getCallConfig("u"))).toBe("asked");
    configureAuthRuntime(null);
    // The same token as in the read before, so only the change of account can have emptied the
    // cache.
    expect(await readAnswering(200, getCallConfig("u"))).toBe("asked");
  });

  test("renews the token only for a reader who asks for that", async () => {
    const refreshAccessToken = vi.fn(async () => "renewed");
    configureAuthRuntime({ getAccessToken: () => "t", refreshAccessToken });
    const inBackground = outcomeOf(getCallConfig("t"));
    (await server.next()).answer({}, { status: 401 });
    expect(await inBackground).toMatchObject({ status: 401 });
    expect(refreshAccessToken).not.toHaveBeenCalled();

    const forCall = getCallConfigWithRetry("t");
    // The first request is refused, and a second follows once the token has been renewed.
    (await server.next()).answer({}, { status: 401 });
    (await server.next()).answer({ config: { livekit_url: "wss://media" } });
    expect(await forCall).toEqual({ config: { livekit_url: "wss://media" } });
  });
});
