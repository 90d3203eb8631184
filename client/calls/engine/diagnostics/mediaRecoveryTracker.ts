// Measures whether media really plays again after a reconnection, and whether a grown audio delay goes away.
import { clamp } from "../../../../shared/untrusted.ts";
import { type Listed, MAX_ELAPSED_MS, type RecordEvent } from "./diagnosticsRecords.ts";
import type { PlaybackPicture, TrackPlayback } from "./statistics/playbackProbe.ts";

/**
 * One tracker serves one session on one clock: all three times must come from the same time base.
 * Looks come in through observe, and results leave through the record callback.
 */
export interface MediaRecoveryTracker {
  reconnect(now: number): void;
  /**
   * Ends no watch: a restored connection does not yet prove that anything plays.
   */
  restored(): void;
  observe(picture: PlaybackPicture, now: number, connected: boolean): void;
  finish(now: number): void;
}

type RecoveryKind = Listed<"recovery_kind">;

/**
 * One open question about one kind of media, asked of a fixed set of tracks.
 */
interface Watch {
  started: number;
  ids: string;
  /** Good observations in a row. */
  good: number;
  /** Some observation could not be judged, so running out of time proves nothing. */
  undetermined: boolean;
}

const KINDS = ["audio", "video", "buffer"] as const;
/**
 * After a longer gap between two looks, the later one is not judged, as nobody saw what happened
 * in between.
 */
const MAX_GAP_MS = 10_000;
const WATCH_LIFE_MS = 120_000;
const GOOD_OBSERVATIONS = 2;
const BASELINE_OBSERVATIONS = 3;
/**
 * With a smallest delay of 60 ms, 161 counts as delayed and 160 does not.
 */
const BUFFER_SLACK_MS = 100;

export function createMediaRecoveryTracker(record: RecordEvent): MediaRecoveryTracker {
  const watches = new Map<RecoveryKind, Watch>();
  // The usual delay of each audio track: the smallest seen and the number of looks behind it.
  const baselines = new Map<string, { smallestMs: number; count: number }>();
  let last: { picture: PlaybackPicture; at: number } | undefined;
  let isReconnecting = false;

  function open(kind: RecoveryKind, tracks: readonly TrackPlayback[], now: number): void {
    // An empty list must not be watched: every() holds for no tracks, so judge would report the
    // recovery of nothing.
    if (tracks.length > 0) watches.set(kind, { started: now, ids: idsOf(tracks), good: 0, undetermined: false });
  }

  function end(kind: RecoveryKind, outcome: Listed<"recovery_outcome">, now: number): void {
    const watch = watches.get(kind);
    if (!watch) return;
    // Removed before recording, so each watch gives exactly one result.
    watches.delete(kind);
    record({
      event_type: "recovery_result",
      recovery_kind: kind,
      recovery_outcome: outcome,
      duration_ms: clamp(now - watch.started, 0, MAX_ELAPSED_MS),
      ...(outcome === "recovered" && { playback_evidence: "decoded" }),
    });
  }

  function isDelayed({ id, bufferMs = 0 }: TrackPlayback): boolean {
    // A track without a baseline is compared with Infinity and so is not delayed.
    return bufferMs > (baselines.get(id)?.smallestMs ?? Infinity) + BUFFER_SLACK_MS;
  }

  function judge(
    kind: RecoveryKind,
    tracks: readonly TrackPlayback[],
    now: number,
    isFresh: boolean,
    connected: boolean,
  ) {
    const watch = watches.get(kind);
    if (!watch) return;
    // When a track comes, goes or is replaced, later playback says nothing about the ones that
    // were lost.
    if (idsOf(tracks) !== watch.ids) return end(kind, "inconclusive", now);
    const ofBuffer = kind === "buffer";
    // Missing knowledge is kept apart from bad playback: a look that cannot be judged resets the
    // good count too, but also turns a later timeout into "inconclusive".
    const canJudge =
      isFresh &&
      tracks.every(({ decoded, bufferMs }) => decoded !== undefined && !(ofBuffer && bufferMs === undefined));
    const isGood = connected && canJudge && tracks.every((track) => track.decoded && !(ofBuffer && isDelayed(track)));
    watch.undetermined ||= !canJudge;
    watch.good = isGood ? watch.good + 1 : 0;
    // Success is tested first, so a second good look that lands right on the time limit still
    // counts as recovered.
    if (watch.good >= GOOD_OBSERVATIONS) end(kind, "recovered", now);
    else if (now - watch.started >= WATCH_LIFE_MS) end(kind, watch.undetermined ? "inconclusive" : "timed_out", now);
  }

  /** Learns each track's usual delay, until one has clearly grown. */
  function followBuffers(audio: readonly TrackPlayback[], now: number): void {
    const hasBaseline = ({ id, decoded, bufferMs }: TrackPlayback) =>
      decoded && bufferMs !== undefined && (baselines.get(id)?.count ?? 0) >= BASELINE_OBSERVATIONS;
    // Returns before learning, so the grown delay does not enter the baseline. If it outlasts a
    // watch, the next fresh look opens another.
    if (audio.every(hasBaseline) && audio.some(isDelayed)) return open("buffer", audio, now);
    for (const { id, decoded, bufferMs } of audio) {
      if (!decoded || bufferMs === undefined) continue;
      const { smallestMs = Infinity, count = 0 } = baselines.get(id) ?? {};
      // The smallest value can only fall, so a slowly growing delay is still measured against the
      // best one seen.
      baselines.set(id, { smallestMs: Math.min(smallestMs, bufferMs), count: count + 1 });
    }
  }

  return {
    reconnect(now) {
      // Repeated reports of one loss must not restart the clock of the watches already open.
      if (isReconnecting) return;
      isReconnecting = true;
      for (const kind of ["audio", "video"] as const) {
        end(kind, "inconclusive", now);
        // Watches what the last look saw, since the tracks may be gone by now. Without an earlier
        // look nothing is opened.
        open(kind, last?.picture[kind] ?? [], now);
      }
    },
    restored() {
      isReconnecting = false;
    },
    observe(picture, now, connected) {
      // The first look is not fresh and so teaches no baseline: with GOOD_OBSERVATIONS aside, four
      // steady looks are needed before a delay can be noticed.
      const isFresh = last !== undefined && now > last.at && now - last.at <= MAX_GAP_MS;
      // Must follow the line above, which compares with the previous look.
      last = { picture, at: now };
      for (const kind of KINDS) judge(kind, kind === "video" ? picture.video : picture.audio, now, isFresh, connected);
      if (connected && isFresh && !watches.has("buffer")) followBuffers(picture.audio, now);
      // Forgets tracks that have left, so a returning id learns its usual delay afresh.
      for (const id of baselines.keys()) if (!picture.audio.some((track) => track.id === id)) baselines.delete(id);
    },
    finish(now) {
      for (const kind of KINDS) end(kind, "inconclusive", now);
    },
  };
}

function idsOf(tracks: readonly TrackPlayback[]): string {
  // Sorted, so the same tracks in another order are not taken for a change.
  return tracks
    .map(({ id }) => id)
    .sort()
    .join(" ");
}
