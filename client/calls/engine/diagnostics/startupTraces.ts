// How long a call takes from the click to the first sound. Needs no media library: handlers use it before that loads.
import { registerStartupTraces } from "../../../core/calls/startupTrace.ts";
import type { DiagnosticsCallKind, Listed, UnnumberedEvent } from "./diagnosticsRecords.ts";
import { monotonicNowMs } from "./monotonicNowMs.ts";

export type StartupStage = Listed<"startup_stage">;

const TRACE_LIFE_MS = 120_000;
const MAX_TRACES = 128;

/**
 * Keyed by kind and call id, so calls of different kinds may share an id.
 */
const traces = new Map<string, CallStartupTrace>();

export class CallStartupTrace {
  readonly started: number;
  readonly #stages = new Map<StartupStage, number>();

  constructor(started: number) {
    this.started = started;
    // The click is itself the first stage, at 0 ms, so a new trace already has an event to report.
    this.mark("user_intent", started);
  }

  mark(stage: StartupStage, at = monotonicNowMs()): void {
    // The first mark of a stage stands, and later ones are ignored. A time before the click or
    // over two minutes after it is ignored too: with a start of 1000, a mark at 121,000 counts and
    // one at 121,001 does not.
    if (!this.#stages.has(stage) && at >= this.started && at - this.started <= TRACE_LIFE_MS)
      this.#stages.set(stage, at);
  }

  events(): UnnumberedEvent[] {
    // Looked up before the loop, so the order in which the stages were marked does not matter.
    const firstPacket = this.#stages.get("first_packet");
    return Array.from(this.#stages, ([stage, at]) => {
      const event: UnnumberedEvent = {
        event_type: "startup_stage",
        startup_stage: stage,
        startup_ms: at - this.started,
      };
      if (stage === "first_packet") event.playback_evidence = "rtp";
      if (stage === "decoded_audio") {
        event.playback_evidence = "decoded";
        // Sound marked before the first packet gives 0, not a negative time. With no packet
        // marked, the field is left out.
        if (firstPacket !== undefined) event.packet_to_playback_ms = Math.max(0, at - firstPacket);
      }
      return event;
    });
  }
}

/** `startedAt` is for a click that came before the call's id was known. */
export function beginStartupTrace(callId: string, kind: DiagnosticsCallKind, startedAt?: number): CallStartupTrace {
  registerStartupTraces(getStartupTrace);
  const held = getStartupTrace(callId, kind);
  // Only a repeated call with the same click time gets the held trace back. Without `startedAt`
  // the comparison fails, and a new trace takes the place of the old one.
  if (held && held.started === startedAt) return held;
  const trace = new CallStartupTrace(startedAt ?? monotonicNowMs());
  traces.set(keyOf(callId, kind), trace);
  return trace;
}

export function getStartupTrace(callId: string, kind: DiagnosticsCallKind): CallStartupTrace | undefined {
  pruneStartupTraces();
  return traces.get(keyOf(callId, kind));
}

/** Leaves a newer trace of the same call alone. */
export function releaseStartupTrace(callId: string, kind: DiagnosticsCallKind, trace: CallStartupTrace): void {
  if (traces.get(keyOf(callId, kind)) === trace) traces.delete(keyOf(callId, kind));
}

function pruneStartupTraces(): void {
  const now = monotonicNowMs();
  for (const [key, { started }] of traces) if (now - started > TRACE_LIFE_MS) traces.delete(key);
  // A map runs in order of insertion, so the earliest keys go first. It stops at 127, which leaves
  // room for the trace that `beginStartupTrace` is about to add.
  for (const key of traces.keys()) if (traces.size >= MAX_TRACES) traces.delete(key);
}

function keyOf(callId: string, kind: DiagnosticsCallKind): string {
  return `${kind}:${callId}`;
}
