import { classifyTransport } from "../diagnostics/statistics/classifyTransport.ts";

export type QualityAnomaly = "packet_loss" | "high_rtt" | "quality_limited";

interface Counters {
  bytes: number;
  frames: number;
  packets: number;
  packetsLost: number;
}

interface ShareStats {
  bytes_delta: number;
  frames_delta: number;
  packets_delta: number;
  rtt_ms: number;
  packet_loss_percent: number;
  quality_limitation_reason?: string;
}

export interface ShareSample {
  counters: Counters;
  stats: ShareStats;
  transport: string;
}

type StatsEntry = Partial<Record<string, unknown>>;

const LIMITATIONS = ["none", "cpu", "bandwidth", "other"];
const MAX_COUNT = 1e10;

/** What is no finite number counts as 0. */
export function bounded(value: unknown, max: number): number {
  return typeof value === "number" && Number.isFinite(value) ? Math.min(Math.max(value, 0), max) : 0;
}

/** None while no video is sent. Without `previous` nothing has grown yet. */
export function sampleScreenShareStats(report: RTCStatsReport, previous?: Counters): ShareSample | undefined {
  const entries: StatsEntry[] = [...report.values()];
  const video = (type: string) => entries.findLast((entry) => entry.type === type && entry.kind === "video");
  const [outbound, remote] = [video("outbound-rtp"), video("remote-inbound-rtp")];
  if (!outbound) return undefined;

  const counters = {
    bytes: bounded(outbound.bytesSent, Number.MAX_SAFE_INTEGER),
    frames: bounded(outbound.framesEncoded, MAX_COUNT),
    packets: bounded(outbound.packetsSent, MAX_COUNT),
    packetsLost: bounded(remote?.packetsLost, MAX_COUNT),
  };
  const growth = (name: keyof Counters, max: number) => bounded(counters[name] - (previous ?? counters)[name], max);
  const [packets, lost] = [growth("packets", 10_000_000), growth("packetsLost", MAX_COUNT)];
  const stats = {
    bytes_delta: growth("bytes", 2 ** 34),
    frames_delta: growth("frames", 1_000_000),
    packets_delta: packets,
    rtt_ms: bounded(remote?.roundTripTime, 60) * 1000,
    packet_loss_percent: bounded((lost * 100) / (packets + lost), 100),
    quality_limitation_reason: LIMITATIONS.find((reason) => reason === outbound.qualityLimitationReason),
  };
  return { counters, stats, transport: selectedTransportType(entries) };
}

export function detectQualityAnomaly(stats: ShareStats): QualityAnomaly | null {
  if (stats.packet_loss_percent >= 5) return "packet_loss";
  if (stats.rtt_ms >= 1000) return "high_rtt";
  const limit = stats.quality_limitation_reason;
  return limit === "bandwidth" || limit === "cpu" ? "quality_limited" : null;
}

function selectedTransportType(entries: StatsEntry[]): string {
  const pair = entries.findLast(
    ({ type, selected, nominated, state }) =>
      type === "candidate-pair" && (selected || nominated) && state === "succeeded",
  );
  return classifyTransport(pair && entries.find(({ id }) => id === pair.localCandidateId));
}
