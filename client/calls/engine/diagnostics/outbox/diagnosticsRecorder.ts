/*
 * Queues one session's events and sends them in batches of at most 20, one send at a time. An
 * event starts a timer, the timer runs flush, and flush shapes the oldest events for the current
 * policy and sets the next timer while any remain. Events leave the queue after the send has
 * succeeded, so a failed send repeats them under the same numbers. Finishing adds a last event,
 * closes the recorder to new ones and leaves flush to empty the queue.
 */
import { isOneOf } from "../../../../../shared/untrusted.ts";
import type { DiagnosticsPolicy } from "../diagnosticsPolicy.ts";
import {
  type BatchHeader,
  type DiagnosticsBatch,
  type DiagnosticsEvent,
  type Listed,
  MAX_BATCH_EVENTS,
  MAX_ELAPSED_MS,
  type RecordEvent,
  type UnnumberedEvent,
} from "../diagnosticsRecords.ts";
import { monotonicNowMs } from "../monotonicNowMs.ts";
import { batchOf, shapeRecordedEvent } from "../shapingRules.ts";

/**
 * Neither method waits for the network or reports a failed send.
 */
export interface DiagnosticsRecorder {
  event: RecordEvent;
  /** Records the end and sends at once. What cannot be sent is tried again until it is too old. */
  finish(reason: Listed<"reason">): void;
}

const MAX_QUEUED_EVENTS = 100;
/**
 * Bounds the retries: while sends keep failing, an event is dropped once it is two minutes old.
 */
const MAX_EVENT_AGE_MS = 120_000;
const SEND_DELAY_MS = 500;
const RETRY_DELAY_MS = 5000;
const SAMPLE_EVENTS = ["audio_sample", "media_sample", "request_sample", "subscription_sample", "audio_path"] as const;

/** Numbers one session's events and hands them on in batches. The header and the policy are read at each send. */
export function createDiagnosticsRecorder(
  header: BatchHeader,
  send: (batch: DiagnosticsBatch) => Promise<void>,
  currentPolicy: () => DiagnosticsPolicy | undefined,
): DiagnosticsRecorder {
  const started = monotonicNowMs();
  const elapsed = () => monotonicNowMs() - started;
  let queue: DiagnosticsEvent[] = [];
  let sequence = 0;
  let isFinished = false;
  let isSending = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function event(fields: UnnumberedEvent): void {
    if (isFinished || elapsed() > MAX_ELAPSED_MS) return;
    if (queue.length >= MAX_QUEUED_EVENTS) {
      // Milestones are worth more than samples, of which more will come.
      const oldestSample = queue.findIndex(isSample);
      // In a queue of 100 milestones a new sample is refused, while a new milestone pushes out the
      // oldest one: findIndex gives -1, and the maximum turns that into 0.
      if (oldestSample < 0 && isSample(fields)) return;
      queue.splice(Math.max(0, oldestSample), 1);
    }
    // Numbered after the check above, so a refused sample uses up no number, though an event
    // pushed out later leaves a gap.
    queue.push({ ...fields, sequence: ++sequence, elapsed_ms: elapsed() });
    // During a send no timer is set, as flush sets one itself when it is done.
    if (!isSending) timer ??= setTimeout(flush, SEND_DELAY_MS);
  }

  async function flush(): Promise<void> {
    clearTimeout(timer);
    timer = undefined;
    // The running flush will see whatever was added, so leaving here loses nothing.
    if (isSending) return;
    queue = queue.filter(({ elapsed_ms }) => elapsed() - elapsed_ms < MAX_EVENT_AGE_MS);
    const taken = queue.slice(0, MAX_BATCH_EVENTS);
    const policy = currentPolicy();
    // Events the policy does not want are shaped to nothing, yet stay in taken and so leave the
    // queue with the rest.
    const events = taken.flatMap((recorded) => shapeRecordedEvent(recorded, policy) ?? []);
    let pause = SEND_DELAY_MS;
    isSending = true;
    try {
      if (events.length > 0) await send(batchOf(header, events, policy));
      // Removes by identity, since events may have been added or pushed out during the send.
      queue = queue.filter((queued) => !taken.includes(queued));
    } catch {
      pause = RETRY_DELAY_MS;
    }
    isSending = false;
    if (queue.length > 0) timer = setTimeout(flush, pause);
  }

  return {
    event,
    finish(reason) {
      if (isFinished) return;
      // Has to come before the flag is set, or event would refuse the ending itself.
      event({ event_type: "ended", reason });
      isFinished = true;
      void flush();
    },
  };
}

function isSample({ event_type }: UnnumberedEvent): boolean {
  return isOneOf(SAMPLE_EVENTS, event_type);
}
