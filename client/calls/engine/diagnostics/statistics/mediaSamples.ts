/*
 * Merges measurements of media streams into one row for each direction, medium and transport. Rows
 * are first sorted into groups, then a table says how each measure is combined and where it is
 * capped. Values that are missing, negative or not finite are left out before merging, so an
 * unknown one does not pull a mean down or pass for a real 0.
 */
import { isFiniteNumber } from "../../../../../shared/untrusted.ts";
import { type Listed, MAX_NUMBER, MAX_PACKETS } from "../diagnosticsRecords.ts";

/**
 * Needs at least one value: of an empty list the mean is NaN and the largest is -Infinity.
 * `mergeKnown` sees to that, and groups have at least one member.
 */
export type Merge = (values: readonly number[]) => number;

export const sum: Merge = (values) => values.reduce((total, value) => total + value, 0);
export const largest: Merge = (values) => Math.max(...values);
export const smallest: Merge = (values) => Math.min(...values);
const mean: Merge = (values) => sum(values) / values.length;

const MINUTE_MS = 60_000;
const MAX_STREAMS = 10_000;

/**
 * Each row holds a field, its merge and its cap. The field names also make up the type of
 * `MediaStatsSample`, so a measure added here is both typed and merged.
 */
const MEASURES = [
  ["bitrate_bps", mean, MAX_NUMBER],
  ["available_bitrate_bps", smallest, MAX_NUMBER],
  ["rtt_ms", largest, MINUTE_MS],
  ["loss_percent", mean, 100],
  ["jitter_ms", largest, MINUTE_MS],
  ["jitter_buffer_ms", mean, MINUTE_MS],
  ["jitter_buffer_target_ms", mean, MINUTE_MS],
  ["jitter_buffer_minimum_ms", mean, MINUTE_MS],
  ["jitter_buffer_max_ms", largest, MINUTE_MS],
  ["concealment_percent", mean, 100],
  ["acceleration_samples", sum, 10_000_000],
  ["deceleration_samples", sum, 10_000_000],
  ["freeze_ms", sum, MINUTE_MS],
  ["emitted_samples_delta", sum, MAX_NUMBER],
  ["decoded_frames_delta", sum, MAX_NUMBER],
] as const;

export interface SampleGroup {
  direction: Listed<"direction">;
  media: Listed<"media">;
  transport: Listed<"transport">;
}

/** What the streams of one group did between two readings. What could not be measured is undefined, never 0. */
export interface MediaStatsSample extends SampleGroup, Partial<Record<(typeof MEASURES)[number][0], number>> {
  packets_delta: number;
  stream_count: number;
  bandwidth_limited?: boolean;
  cpu_limited?: boolean;
}

/** One row for each direction, medium and transport. */
export function aggregateMediaSamples(rows: readonly MediaStatsSample[]): MediaStatsSample[] {
  return mapGroups(rows, (group, members) => {
    // Packets are added up, but of the stream counts the largest is taken: rows with 2 and 3
    // streams give 3, not 5.
    const merged: MediaStatsSample = {
      ...group,
      packets_delta: Math.min(MAX_PACKETS, sum(members.map((row) => row.packets_delta))),
      stream_count: Math.min(MAX_STREAMS, largest(members.map((row) => row.stream_count))),
      bandwidth_limited: isAnyTrue(members.map((row) => row.bandwidth_limited)),
      cpu_limited: isAnyTrue(members.map((row) => row.cpu_limited)),
    };
    // A mean gives each row the same weight, however many streams it stands for. Losses of 2, 4
    // and undefined give 3.
    for (const [field, merge, cap] of MEASURES) {
      const value = mergeKnown(
        merge,
        members.map((row) => row[field]),
      );
      // A measure that no row knows stays absent from the result.
      if (value !== undefined) merged[field] = Math.min(cap, value);
    }
    return merged;
  });
}

export function mapGroups<Member extends SampleGroup>(
  members: readonly Member[],
  toRow: (group: SampleGroup, members: Member[]) => MediaStatsSample,
): MediaStatsSample[] {
  // Keeps the order in which the groups first appear, so the rows come out in that order.
  const groups = new Map<string, [SampleGroup, Member[]]>();
  for (const member of members) {
    const { direction, media, transport } = member;
    const key = `${direction} ${media} ${transport}`;
    const held = groups.get(key);
    if (held) held[1].push(member);
    else groups.set(key, [{ direction, media, transport }, [member]]);
  }
  return Array.from(groups.values(), (group) => toRow(...group));
}

export function mergeKnown(merge: Merge, values: readonly (number | undefined)[]): number | undefined {
  // Zero is a measurement and is kept.
  const known = values.filter((value): value is number => isFiniteNumber(value) && value >= 0);
  return known.length > 0 ? merge(known) : undefined;
}

/** Undefined when none of them is known. */
export function isAnyTrue(flags: readonly (boolean | undefined)[]): boolean | undefined {
  // One known flag is enough for an answer: undefined and false give false, and a single true
  // gives true.
  return flags.some((flag) => flag !== undefined) ? flags.includes(true) : undefined;
}
