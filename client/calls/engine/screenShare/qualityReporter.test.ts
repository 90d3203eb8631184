import type { LocalVideoTrack } from "livekit-client";
import { beforeEach, expect, test, vi } from "vitest";
import { apiSendCallQualityEvents } from "../../../core/endpoints/calls.ts";
import { createScreenShareQualityReporter } from "./qualityReporter.ts";

vi.mock("../../../core/endpoints/calls.ts");

const send = vi.mocked(apiSendCallQualityEvents);
const STARTED = { eventType: "share_started", lifecycleState: "active", roomState: "connected" } as const;

beforeEach(() => {
  send.mockReset().mockRejectedValue(new Error("offline"));
  vi.useFakeTimers();
  return () => void vi.useRealTimers();
});

test("records go out twenty at a time or after half a second, and the summary is the last", async () => {
  const reporter = createScreenShareQualityReporter("direct");
  const batches = () => send.mock.calls.map(([events]) => events.length);
  for (let count = 0; count < 25; count++) reporter.event(STARTED);
  await vi.advanceTimersByTimeAsync(499);
  expect(batches()).toEqual([20]);
  await vi.advanceTimersByTimeAsync(1);
  reporter.finish("idle", "connected", "manual");
  reporter.event(STARTED);
  expect(batches()).toEqual([20, 5, 1]);
  expect(send.mock.lastCall?.[0]).toMatchObject([{ event_type: "summary", sequence: 25, platform: "web" }]);
  expect(vi.getTimerCount()).toBe(0);
});

test("a lasting anomaly is reported once, and again after a clean sample", async () => {
  const reporter = createScreenShareQualityReporter("conference");
  const entries = [
    { id: "out", type: "outbound-rtp", kind: "video", packetsSent: 5000 },
    { id: "far", type: "remote-inbound-rtp", kind: "video", packetsLost: 900, roundTripTime: 0.04 },
    { id: "pair", type: "candidate-pair", nominated: true, state: "succeeded", localCandidateId: "near" },
    { id: "near", type: "local-candidate", candidateType: "relay", protocol: "udp", relayProtocol: "tls" },
  ] as const;
  const getRTCStatsReport = async () => new Map(entries.map((entry) => [entry.id, entry]));
  reporter.setTrack({ getRTCStatsReport } as unknown as LocalVideoTrack);
  reporter.event(STARTED);

  const [outbound, remote] = entries;
  for (const [lost, roundTripTime] of [[0], [5], [5], [4], [0, 1], [0]]) {
    Object.assign(outbound, { packetsSent: outbound.packetsSent + 95 });
    Object.assign(remote, { packetsLost: remote.packetsLost + (lost ?? 0), roundTripTime: roundTripTime ?? 0.04 });
    await vi.advanceTimersByTimeAsync(5000);
  }
  const anomaly = { event_type: "quality_anomaly", lifecycle_state: "active", transport_type: "turn-tls" };
  expect(send.mock.calls.flatMap(([events]) => events).slice(1)).toMatchObject([
    { ...anomaly, recovery_reason: "packet_loss", stats: { packets_delta: 95, packet_loss_percent: 5, rtt_ms: 40 } },
    { ...anomaly, recovery_reason: "high_rtt" },
  ]);
});
