// Counts the requests that a call repeats, so that a storm of them shows. Of an address only its kind is kept.
import { registerRequestTracker, type RequestOutcome } from "../../../core/requests/requestTracker.ts";
import type { Listed, UnnumberedEvent } from "./diagnosticsRecords.ts";

export interface RequestSampler {
  /** For every kind seen so far, what has happened since the last sample. */
  sample(): UnnumberedEvent[];
  stop(): void;
}

type RequestKind = Listed<"request_kind">;
/**
 * `inFlight` runs on across samples and `peak` is its highest value since the last one. The others
 * count only what is new.
 */
type Counters = Record<RequestOutcome | "started" | "inFlight" | "peak", number>;

const MAX_COUNT = 1_000_000;
const MAX_IN_FLIGHT = 10_000;
const NO_NEWS = { started: 0, success: 0, failed: 0, cancelled: 0 };
const PATHS: [RequestKind, RegExp][] = [
  ["configuration", /^\/v1\/calls\/config(\?|$)/],
  ["roster", /^\/v1\/conference-sessions\/[^/?]+\/roster(\?|$)/],
  ["whiteboard", /^\/v1\/conference-sessions\/[^/?]+\/whiteboard(\?|$)/],
];

/**
 * One map for each running sampler. All of them are fed by the single registered tracker, so the
 * last to stop must remove it.
 */
const samplers = new Set<Map<RequestKind, Counters>>();

export function createRequestSampler(): RequestSampler {
  const kinds = new Map<RequestKind, Counters>();
  samplers.add(kinds);
  registerRequestTracker(countRequest);
  return {
    sample: () =>
      Array.from(kinds, ([kind, counters]) => {
        const { started, success, failed, cancelled, peak, inFlight } = counters;
        // The peak starts again from what is still open, not from 0: with three requests pending,
        // the next sample reports at least 3 even if none is started.
        Object.assign(counters, NO_NEWS, { peak: inFlight });
        return {
          event_type: "request_sample",
          request_kind: kind,
          request_started: Math.min(started, MAX_COUNT),
          request_succeeded: Math.min(success, MAX_COUNT),
          request_failed: Math.min(failed, MAX_COUNT),
          request_cancelled: Math.min(cancelled, MAX_COUNT),
          request_max_in_flight: Math.min(peak, MAX_IN_FLIGHT),
        };
      }),
    stop() {
      kinds.clear();
      samplers.delete(kinds);
      if (samplers.size === 0) registerRequestTracker(null);
    },
  };
}

function countRequest(path: string, method: string): (outcome: RequestOutcome) => void {
  // Only a GET to one of the listed paths is counted. Anything else gets a tracker that does
  // nothing.
  const [kind] = (method === "GET" && PATHS.find(([, pattern]) => pattern.test(path))) || [];
  if (!kind) return () => {};
  // The counters are held from the start of the request, so its outcome goes to the samplers that
  // counted it, and not to one created meanwhile.
  const counted = Array.from(samplers, (kinds) => {
    const counters = kinds.get(kind) ?? { ...NO_NEWS, inFlight: 0, peak: 0 };
    kinds.set(kind, counters);
    counters.started++;
    counters.peak = Math.max(counters.peak, ++counters.inFlight);
    return counters;
  });
  return (outcome) => {
    // Emptying the list makes a second outcome for the same request count for nothing.
    for (const counters of counted.splice(0)) {
      counters.inFlight--;
      counters[outcome]++;
    }
  };
}
