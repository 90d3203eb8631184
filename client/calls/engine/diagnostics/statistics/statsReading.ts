import type { Room } from "livekit-client";
import { isFiniteNumber } from "../../../../../shared/untrusted.ts";

/** Browsers differ in what they report, so every field is checked where it is read. */
export type Statistic = Readonly<Record<string, unknown>>;

/** One report for each peer connection. An id stays with its connection for the page's life. */
export type StatsReading = readonly { id: string; stats: ReadonlyMap<unknown, Statistic> }[];

interface StatsSource {
  getStats(): Promise<ReadonlyMap<string, Statistic>>;
}

const STATS_TIMEOUT_MS = 1500;

const connectionIds = new WeakMap<StatsSource, string>();
let lastConnectionId = 0;

/** Never fails: a connection that does not answer is left out. */
export async function collectPeerConnectionStats(room: Room): Promise<StatsReading> {
  const manager = room.engine?.pcManager;
  if (!manager) return [];
  const connections = [...new Set([manager.publisher, manager.subscriber])].filter((held) => held !== undefined);
  const reports = await Promise.allSettled(connections.map(readReport));
  if (room.engine?.pcManager !== manager) return [];
  return reports.flatMap((report) =>
    report.status === "fulfilled" && report.value.stats.size > 0 ? report.value : [],
  );
}

async function readReport(connection: StatsSource) {
  const id = connectionIds.get(connection) ?? String(++lastConnectionId);
  connectionIds.set(connection, id);
  const { promise: timeout, reject } = Promise.withResolvers<never>();
  const timer = setTimeout(() => reject(new Error("stats_timeout")), STATS_TIMEOUT_MS);
  try {
    // The browser's own report builds a statistic anew at every access, so it is walked once for all its readers.
    return { id, stats: new Map(await Promise.race([connection.getStats(), timeout])) };
  } finally {
    clearTimeout(timer);
  }
}

export function statsValue(statistic: Statistic | undefined, field: string): number | undefined {
  const value = statistic?.[field];
  return isFiniteNumber(value) && value >= 0 ? value : undefined;
}

/** How far a counter has risen. One that is missing or was reset says nothing, which is not the same as 0. */
export function statsDelta(
  current: Statistic | undefined,
  previous: Statistic | undefined,
  field: string,
): number | undefined {
  const now = statsValue(current, field);
  const before = statsValue(previous, field);
  return now !== undefined && before !== undefined && now >= before ? now - before : undefined;
}

export function mediaKindOf(statistic: Statistic): unknown {
  return statistic.kind ?? statistic.mediaType;
}
