/*
 * Pins the timing rules of two helpers that serve the start of a call. The first test moves fake
 * timers and checks which marks a startup trace keeps and how long it can be found. The second
 * gives the warmer its own clock, so one counter decides when an address may be prepared again.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { markTokenReady } from "../../../core/calls/startupTrace.ts";
import { createConnectionWarmer } from "./connectionWarmer.ts";
import { beginStartupTrace, getStartupTrace, releaseStartupTrace } from "./startupTraces.ts";

test("a trace keeps each stage's first time, for two minutes, until the call is begun anew", () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const trace = beginStartupTrace("call", "direct");
  vi.advanceTimersByTime(80);
  markTokenReady("direct", { id: "call", join_token: "token" });
  // A second time for the same stage is ignored: the result below still shows 80, not 90.
  trace.mark("token_ready", trace.started + 90);
  // Times outside 0 to 120,000 ms from the start are dropped, so neither this mark nor the one at
  // 120,001 appears below.
  trace.mark("media_connected", trace.started - 1);
  trace.mark("audio_published", trace.started + 120_001);
  trace.mark("first_packet", trace.started + 119_000);
  // The upper bound itself still counts, and 120,000 - 119,000 gives the 1000 ms from packet to
  // playback.
  trace.mark("decoded_audio", trace.started + 120_000);
  expect(trace.events()).toMatchObject([
    { startup_stage: "user_intent", startup_ms: 0 },
    { startup_stage: "token_ready", startup_ms: 80 },
    { startup_stage: "first_packet", playback_evidence: "rtp" },
    { startup_stage: "decoded_audio", startup_ms: 120_000, packet_to_playback_ms: 1000 },
  ]);

  // Given the start time of the held trace, the call returns that trace; without one it makes a
  // new trace.
  expect(beginStartupTrace("call", "direct", trace.started)).toBe(trace);
  const newer = beginStartupTrace("call", "direct");
  // Releasing the older trace must not remove the newer one held under the same call.
  releaseStartupTrace("call", "direct", trace);
  expect(getStartupTrace("call", "direct")).toBe(newer);
  vi.advanceTimersByTime(120_001);
  expect(getStartupTrace("call", "direct")).toBeUndefined();
});

test("an address is warmed once a minute, and again at once after a failure", async () => {
  let now = 0;
  const prepareConnection = vi.fn(async (_address: string) => {}).mockRejectedValueOnce(new Error("offline"));
  const warm = createConnectionWarmer(
    () => ({ prepareConnection }),
    () => now,
  );
  const counts = [];
  for (const [address, at] of [
    ["", 0],
    ["https://a", 0],
    ["wss://a", 0],
    ["wss://a", 1],
    ["wss://a", 60_000],
    ["wss://a", 60_001],
  ] as const) {
    now = at;
    warm(address);
    // Gives the rejected preparation its turn to forget the address before the next round asks
    // again.
    await Promise.resolve();
    counts.push(prepareConnection.mock.calls.length);
  }
  // The failure at 0 lets the call at 1 through. From there 60,000 is 59,999 ms later and too
  // early, while 60,001 is exactly a minute later and warms again.
  expect(counts).toEqual([0, 0, 1, 2, 2, 3]);
});
