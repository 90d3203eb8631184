/*
 * Checks the way from raw statistics to merged rows with small readings made by hand. readingAt
 * builds one reading with a complete route, and rowsOf feeds two of them to a fresh sampler and
 * returns what the second one gives. The later tests merge finished rows over a window and collect
 * reports from fake connections, with fake timers in place of the real wait.
 */
import type { Room } from "livekit-client";
import { expect, onTestFinished, test, vi } from "vitest";
import { aggregateMediaSamples } from "./mediaSamples.ts";
import { createMediaStatsSampler } from "./mediaStatsSampler.ts";
import { collectPeerConnectionStats, type Statistic } from "./statsReading.ts";

const HEARD = { id: "in", type: "inbound-rtp", kind: "audio", packetsReceived: 0, bytesReceived: 0, packetsLost: 0 };
const SPOKEN = { id: "out", type: "outbound-rtp", kind: "audio", remoteId: "far", packetsSent: 0 };

/**
 * The shared timestamp is spread first, so a statistic that brings its own, like the far end's
 * report, keeps it.
 */
function readingAt(timestamp: number, statistics: Statistic[], candidate: Statistic = { protocol: "udp" }) {
  const all: Statistic[] = [
    { id: "transport", selectedCandidatePairId: "pair" },
    { id: "pair", localCandidateId: "candidate", currentRoundTripTime: 0.05, availableOutgoingBitrate: 900_000 },
    { id: "candidate", ...candidate },
    ...statistics.map((statistic) => ({ timestamp, transportId: "transport", ...statistic })),
  ];
  return [{ id: "1", stats: new Map(all.map((statistic) => [statistic.id, statistic])) }];
}

/**
 * The candidate goes only into the second reading, because the sampler classifies the transport
 * from the newer one.
 */
function rowsOf(before: Statistic[], after: Statistic[], gapMs = 2000, candidate?: Statistic) {
  const sample = createMediaStatsSampler();
  expect(sample(readingAt(1000, before))).toEqual([]);
  return sample(readingAt(1000 + gapMs, after, candidate));
}

test("received streams of one route make one row", () => {
  // The counters start at 0 rather than being absent, since a rise needs a known value on both
  // sides.
  const playout = {
    jitterBufferEmittedCount: 0,
    jitterBufferDelay: 0,
    totalSamplesReceived: 0,
    concealedSamples: 0,
    silentConcealedSamples: 0,
  };
  const [first, second] = ["a", "b"].map((id) => ({ ...HEARD, ...playout, id }));
  const played = { packetsReceived: 45, bytesReceived: 1000, jitterBufferEmittedCount: 500, totalSamplesReceived: 500 };
  const after = [
    {
      ...first,
      ...played,
      jitter: 0.01,
      jitterBufferDelay: 20,
      packetsLost: 10,
      concealedSamples: 300,
      silentConcealedSamples: 100,
    },
    { ...second, ...played, jitter: 0.03, jitterBufferDelay: 60 },
  ];
  // Fields whose value is undefined do not matter to toEqual, so the row lists only what could be
  // measured. Concealment is 300 less 100 silent samples out of 1000 received, which is 20
  // percent.
  expect(rowsOf([{ ...first }, { ...second }], after)).toEqual([
    {
      direction: "receive",
      media: "audio",
      transport: "udp",
      stream_count: 2,
      packets_delta: 90,
      bitrate_bps: 8000,
      rtt_ms: 50,
      jitter_ms: 30,
      loss_percent: 10,
      emitted_samples_delta: 1000,
      jitter_buffer_ms: 80,
      jitter_buffer_max_ms: 120,
      concealment_percent: 20,
    },
  ]);
});

test("what cannot be measured is absent, not 0", () => {
  // The second number is the time of the far end's report, apart from the time of our reading.
  const sent = (packetsSent: number, timestamp: number) => [
    { ...SPOKEN, packetsSent },
    { id: "far", timestamp, fractionLost: 0.25 },
  ];
  expect(rowsOf(sent(0, 1), sent(100, 2))).toMatchObject([{ loss_percent: 25, available_bitrate_bps: 900_000 }]);
  // The far end's timestamp has not moved, so its old share of losses is not counted again. The
  // bitrate is unknown because no bytes are reported.
  expect(rowsOf(sent(0, 1), sent(100, 1))).toMatchObject([{ loss_percent: undefined, bitrate_bps: undefined }]);
  // The loss counter falls from 5 to 0, which makes the loss unknown but keeps the row.
  expect(rowsOf([{ ...HEARD, packetsLost: 5 }], [{ ...HEARD, packetsReceived: 9 }])).toMatchObject([
    { loss_percent: undefined },
  ]);
  // Here it is the packet counter that falls, and that costs the whole row.
  expect(rowsOf(sent(100, 1), sent(0, 2))).toEqual([]);
  expect(rowsOf(sent(0, 1), sent(100, 2), 31_000)).toEqual([]);
});

test.each([
  [{ candidateType: "relay", protocol: "udp", relayProtocol: "tls" }, "turn-tls"],
  [{ candidateType: "relay", protocol: "udp" }, "unknown"],
  [{ candidateType: "host", protocol: "tcp" }, "tcp"],
])("the route of %o is %s", (candidate, transport) => {
  // Nothing has risen between the two readings, yet there is a row: a rise of 0 packets is a known
  // figure.
  expect(rowsOf([HEARD], [HEARD], 2000, candidate)).toMatchObject([{ transport }]);
});

test("a window's rows merge field by field, from those that have the field", () => {
  const row = { direction: "send", media: "video", transport: "udp", packets_delta: 10, stream_count: 1 } as const;
  const rows = [
    { ...row, rtt_ms: 50, loss_percent: 2, freeze_ms: 40_000, cpu_limited: true },
    { ...row, media: "audio" as const },
    { ...row, rtt_ms: 120, freeze_ms: 40_000, cpu_limited: false },
    { ...row, rtt_ms: 80, loss_percent: 4 },
  ];
  // The mean loss is 3, from the two rows that have one. The largest round trip wins, the freezes
  // of 80,000 ms are capped at 60,000, and stream_count stays 1 instead of adding up.
  expect(aggregateMediaSamples(rows)).toEqual([
    { ...row, packets_delta: 30, rtt_ms: 120, loss_percent: 3, freeze_ms: 60_000, cpu_limited: true },
    { ...row, media: "audio" },
  ]);
});

test("a connection that does not answer is left out, and connections that were rebuilt give nothing", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // This promise never settles, so only the timeout can end the wait for it.
  const publisher = { getStats: () => new Promise(() => {}) };
  const engine = { pcManager: { publisher, subscriber: { getStats: async () => new Map([["in", HEARD]]) } } };
  async function collect(meanwhile?: () => unknown) {
    // Not awaited yet, so that the connections can be swapped while the reports are still pending.
    const reading = collectPeerConnectionStats({ engine } as unknown as Room);
    meanwhile?.();
    await vi.advanceTimersByTimeAsync(1500);
    return reading;
  }
  expect(await collect()).toHaveLength(1);
  // The same connections in a new manager object are enough for the reading to be discarded.
  expect(await collect(() => (engine.pcManager = { ...engine.pcManager }))).toEqual([]);
});
