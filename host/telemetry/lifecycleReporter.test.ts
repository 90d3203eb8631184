import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { HostFetch } from "../hostState.ts";
import { recordingLog, temporaryFolder } from "../testing/testHost.ts";
import { DesktopLifecycleReporter, type LifecycleEvent } from "./lifecycleReporter.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function startRun(markerPath = join(temporaryFolder(), "marker.json"), appVersion = "1.0.0") {
  vi.clearAllTimers();
  const fetch = vi.fn<HostFetch>(async () => new Response());
  const options = { markerPath, appVersion, fetch, endpoint: "", log: recordingLog(), uptimeSeconds: () => 1.2345 };
  const reporter = new DesktopLifecycleReporter({ ...options, platform: "desktop-linux" });
  reporter.start();
  /** The batches sent since this was last asked. */
  async function batches(afterMs = 0): Promise<LifecycleEvent[][]> {
    await vi.advanceTimersByTimeAsync(afterMs);
    return fetch.mock.calls.splice(0).map(([, init]) => JSON.parse(String(init?.body)).events);
  }
  const types = async (afterMs = 0) => (await batches(afterMs)).flat().map(({ event_type }) => event_type);
  return { reporter, markerPath, fetch, batches, types };
}

type Run = ReturnType<typeof startRun>;
const damage = (change: object) => (run: Run) =>
  writeFileSync(run.markerPath, JSON.stringify({ ...JSON.parse(readFileSync(run.markerPath, "utf8")), ...change }));

test.each<[string, (run: Run) => void, string?]>([
  ["crashed", () => {}, "previous_unclean_exit"],
  ["quit", ({ reporter }) => reporter.markClean(), "previous_clean_exit"],
  ["crashed after signing out", ({ reporter }) => reporter.setAuthToken("")],
  ["left a newer marker", damage({ version: 2 })],
  ["left free text as its version", damage({ app_version: "1.0 of Anna" })],
])("after a signed-in run that %s", async (_how, end, event_type) => {
  const first = startRun();
  first.reporter.setAuthToken("token");
  end(first);

  const { reporter, batches } = startRun(first.markerPath, "2.0.0");
  expect(await batches(120_000)).toEqual([]);
  reporter.setAuthToken("token");
  const previous = event_type ? [{ event_type, platform: "desktop-linux", app_version: "1.0.0" }] : [];
  expect(await batches()).toEqual([
    [...previous, { event_type: "launch_started", platform: "desktop-linux", app_version: "2.0.0" }],
  ]);
});

test("one request at a time: of the events that pile up behind it the newest twenty are sent", async () => {
  const { reporter, batches } = startRun();
  reporter.setAuthToken("token");
  for (let index = 0; index < 25; index++)
    reporter.enqueueAuthenticated({ event_type: "heartbeat", app_version: `${index}` });
  const [, second = [], ...more] = await batches();
  expect([second.length, second[0]?.app_version, second[0]?.uptime_ms, more]).toEqual([20, "5", 1235, []]);
});

test("a failed batch is dropped, a refused token silences the run, and a refreshed token is not blamed", async () => {
  const { reporter, fetch, types } = startRun();
  const refuse = (status: number) => fetch.mockResolvedValueOnce(new Response(null, { status }));
  refuse(401);
  reporter.setAuthToken("old");
  reporter.setAuthToken("new");
  expect(await types()).toEqual(["launch_started"]);
  refuse(500).mockRejectedValueOnce(new Error("offline"));
  refuse(401);
  expect(await types(600_000)).toEqual(["heartbeat", "heartbeat", "heartbeat"]);
});
