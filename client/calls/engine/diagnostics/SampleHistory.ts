import type { UnnumberedEvent } from "./diagnosticsRecords.ts";
import { aggregateMediaSamples, type MediaStatsSample } from "./statistics/mediaSamples.ts";

const WINDOW_MS = 10_000;
const MAX_RECENT = 12;
const INCIDENT_MS = 30_000;

/** Gathers the rows of every tick into windows, and keeps the last of them to show what led up to a failure. */
export class SampleHistory {
  #pending: MediaStatsSample[] = [];
  #recent: { sample: MediaStatsSample; at: number }[] = [];
  #windowStart: number;
  #lastIncident = -Infinity;

  constructor(now: number) {
    this.#windowStart = now;
  }

  /** Gives the window's samples when these rows have completed it. */
  add(rows: readonly MediaStatsSample[], now: number): MediaStatsSample[] | undefined {
    this.#pending.push(...rows);
    if (now - this.#windowStart < WINDOW_MS) return undefined;
    const samples = aggregateMediaSamples(this.#pending.splice(0));
    this.#recent = [...this.#recent, ...samples.map((sample) => ({ sample, at: now }))].slice(-MAX_RECENT);
    this.#windowStart = now;
    return samples;
  }

  dropPending(): void {
    this.#pending = [];
  }

  /** One failure brings others with it, and only the first is given the history. */
  incident(now: number): UnnumberedEvent[] {
    if (now - this.#lastIncident < INCIDENT_MS) return [];
    this.#lastIncident = now;
    const unfinished = aggregateMediaSamples(this.#pending).map((sample) => ({ sample, at: now }));
    return [...this.#recent.filter(({ at }) => now - at <= INCIDENT_MS), ...unfinished]
      .slice(-MAX_RECENT)
      .map(({ sample, at }) => ({ event_type: "incident_sample", ...sample, sample_age_ms: Math.max(0, now - at) }));
  }
}
