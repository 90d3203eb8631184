/*
 * Turns successive readings of peer connection statistics into rows of figures, grouped by
 * direction, media and transport. The returned function remembers the snapshots of the last
 * reading, pairs a stream with its earlier self, and skips it when the two cannot be compared. The
 * remaining steps are grouped, and rowOf merges the streams of a group into one row. A figure that
 * cannot be worked out stays undefined on the way through rise, total and ratio, so that it is not
 * mistaken for 0.
 */
import { isOneOf } from "../../../../../shared/untrusted.ts";
import { classifyTransport } from "./classifyTransport.ts";
import {
  isAnyTrue,
  largest,
  mapGroups,
  type MediaStatsSample,
  mergeKnown,
  type SampleGroup,
  smallest,
  sum,
} from "./mediaSamples.ts";
import { mediaKindOf, type Statistic, statsDelta, type StatsReading, statsValue } from "./statsReading.ts";

type Figure = number | undefined;

interface Snapshot {
  own: Statistic;
  /** What the far end has reported of the stream. */
  remote: Statistic | undefined;
}

/** One stream between two readings. */
interface StreamStep extends SampleGroup {
  now: Snapshot;
  before: Snapshot;
  route: Statistic | undefined;
  seconds: number;
  packets: number;
}

/**
 * A stream whose two readings lie further apart gives no row, but its newer snapshot still becomes
 * the baseline for the next reading.
 */
const MAX_GAP_MS = 30_000;
const DIRECTIONS = new Map<unknown, SampleGroup["direction"]>([
  ["outbound-rtp", "send"],
  ["inbound-rtp", "receive"],
]);

/** Gives what has happened since the reading before. A stream's first reading gives nothing. */
export function createMediaStatsSampler(): (reading: StatsReading) => MediaStatsSample[] {
  let previous = new Map<string, Snapshot>();

  return (reading) => {
    const snapshots = new Map<string, Snapshot>();
    const steps: StreamStep[] = [];
    for (const { id, stats } of reading) {
      for (const own of stats.values()) {
        const direction = DIRECTIONS.get(own.type);
        const media = mediaKindOf(own);
        if (!direction || !isOneOf(["audio", "video"], media)) continue;
        // The connection's id and the ssrc are part of the key, so a stream on a rebuilt
        // connection or with a new ssrc starts afresh instead of being compared with foreign
        // counters.
        const key = `${id} ${own.id} ${own.ssrc}`;
        if (snapshots.has(key) || statsValue(own, "timestamp") === undefined) continue;
        const now = { own, remote: stats.get(own.remoteId) };
        // Stored before the checks below: a stream skipped this time must still be there to
        // compare with next time.
        snapshots.set(key, now);

        const before = previous.get(key);
        const gap = statsDelta(own, before?.own, "timestamp");
        const packets = statsDelta(own, before?.own, direction === "send" ? "packetsSent" : "packetsReceived");
        // A gap of 0 is refused along with an unknown one, since rates are divided by it. A packet
        // counter that fell, say from 100 to 0, gives undefined and drops the whole stream for
        // this reading.
        if (!before || !gap || gap > MAX_GAP_MS || packets === undefined) continue;
        // The way to the route goes from the stream to its transport, to the selected candidate
        // pair, and from there to the local candidate. A missing link gives undefined.
        const route = stats.get(stats.get(own.transportId)?.selectedCandidatePairId);
        const transport = classifyTransport(stats.get(route?.localCandidateId));
        steps.push({ direction, media, transport, now, before, route, seconds: gap / 1000, packets });
      }
    }
    // Replaced as a whole, so a stream absent from this reading is forgotten and counts as new if
    // it returns.
    previous = snapshots;
    return mapGroups(steps, rowOf);
  };
}

function rowOf(group: SampleGroup, streams: StreamStep[]): MediaStatsSample {
  const sends = group.direction === "send";
  const packets = sum(streams.map((stream) => stream.packets));
  // Each stream is divided by its own seconds before the rates are added: 1000 bytes in 2 s are
  // 4000 bit/s, and two such streams make 8000.
  const bitrates = streams.map((stream) =>
    ratio(8, rise(stream, sends ? "bytesSent" : "bytesReceived"), stream.seconds),
  );
  // Streams on the same route read the same figure, so it is not added up; the smallest one known
  // is taken.
  const available = streams.map(({ route }) =>
    statsValue(route, sends ? "availableOutgoingBitrate" : "availableIncomingBitrate"),
  );
  const roundTrips = streams.map(({ route }) => statsValue(route, "currentRoundTripTime"));
  const jitters = streams.map(({ now }) => statsValue(sends ? now.remote : now.own, "jitter"));
  // Packets received do not include the lost ones, so the whole is their sum: 10 lost beside 90
  // received are 10 percent. Packets sent already include what was lost later.
  const lost = total(sends ? streams.map(reportedLoss) : rises(streams, "packetsLost"));
  const limits = streams.map(({ now }) => now.own.qualityLimitationReason).filter((limit) => typeof limit === "string");
  return {
    ...group,
    packets_delta: packets,
    stream_count: streams.length,
    bitrate_bps: total(bitrates),
    available_bitrate_bps: mergeKnown(smallest, available),
    rtt_ms: milliseconds(mergeKnown(largest, roundTrips)),
    jitter_ms: milliseconds(mergeKnown(largest, jitters)),
    loss_percent: ratio(100, lost, sends ? packets : total([packets, lost])),
    freeze_ms: milliseconds(mergeKnown(sum, rises(streams, "totalFreezesDuration"))),
    bandwidth_limited: isAnyTrue(limits.map((limit) => limit === "bandwidth")),
    cpu_limited: isAnyTrue(limits.map((limit) => limit === "cpu")),
    ...(!sends && group.media === "audio" && playoutOf(streams)),
    ...(!sends &&
      group.media === "video" && { decoded_frames_delta: mergeKnown(sum, rises(streams, "framesDecoded")) }),
  };
}

function playoutOf(streams: StreamStep[]): Partial<MediaStatsSample> {
  const emitted = rises(streams, "jitterBufferEmittedCount");
  // Delays are summed in seconds over all samples emitted, so the mean is weighted by samples: 20
  // s and 60 s over 500 samples each give 80 ms.
  const meanDelay = (field: string) => ratio(1000, total(rises(streams, field)), total(emitted));
  const delays = rises(streams, "jitterBufferDelay");
  // The worst stream is sought here: 60 s over 500 samples are 120 ms. A stream that emitted
  // nothing has no mean and is passed over, but one missing counter makes the maximum unknown.
  const streamDelays = delays.map((delay, index) => ratio(1000, delay, emitted[index]));
  const concealment = ratio(100, total(streams.map(audibleConcealment)), total(rises(streams, "totalSamplesReceived")));
  return {
    emitted_samples_delta: mergeKnown(sum, emitted),
    jitter_buffer_ms: meanDelay("jitterBufferDelay"),
    jitter_buffer_target_ms: meanDelay("jitterBufferTargetDelay"),
    jitter_buffer_minimum_ms: meanDelay("jitterBufferMinimumDelay"),
    jitter_buffer_max_ms: [...emitted, ...delays].includes(undefined) ? undefined : mergeKnown(largest, streamDelays),
    concealment_percent: concealment && Math.min(100, concealment),
    acceleration_samples: mergeKnown(sum, rises(streams, "removedSamplesForAcceleration")),
    deceleration_samples: mergeKnown(sum, rises(streams, "insertedSamplesForDeceleration")),
  };
}

/** Only the far end knows what was lost on the way there, and it tells less often than we look. */
function reportedLoss({ now, before, packets }: StreamStep): Figure {
  // The share is applied to the packets sent between our two readings: 0.25 of 100 packets counts
  // as 25 lost.
  const share = statsValue(now.remote, "fractionLost");
  const isNews = statsDelta(now.remote, before.remote, "timestamp");
  return isNews && share !== undefined ? Math.min(1, share) * packets : undefined;
}

/** Silence that was made up in a pause of speech is no damage. */
function audibleConcealment(stream: StreamStep): Figure {
  const concealed = rise(stream, "concealedSamples");
  const silent = rise(stream, "silentConcealedSamples");
  return concealed === undefined || silent === undefined ? undefined : Math.max(0, concealed - silent);
}

function rise({ now, before }: StreamStep, field: string): Figure {
  return statsDelta(now.own, before.own, field);
}

function rises(streams: StreamStep[], field: string): Figure[] {
  return streams.map((stream) => rise(stream, field));
}

/** Unknown as soon as one part is. */
function total(parts: Figure[]): Figure {
  return parts.every((part) => part !== undefined) ? sum(parts) : undefined;
}

/**
 * A whole of 0 gives undefined instead of a division by zero, while a part of 0 gives a true 0.
 */
function ratio(scale: number, part: Figure, whole: Figure): Figure {
  return part !== undefined && whole ? (scale * part) / whole : undefined;
}

function milliseconds(seconds: Figure): Figure {
  return seconds && seconds * 1000;
}
