import { asList, asRecord, isFiniteNumber, isInteger, isOneOf } from "../../../../../shared/untrusted.ts";
import { type DiagnosticsBatch, MAX_BATCH_EVENTS } from "../diagnosticsRecords.ts";
import { validateDiagnosticsBatch } from "../validateDiagnosticsBatch.ts";

export interface OutboxEntry {
  owner: string;
  /** When it was queued, by the wall clock: it must mean something after a restart. */
  at: number;
  batch: DiagnosticsBatch;
  /** Loaded from storage, not queued in this page's life. */
  replayed: boolean;
}

export const MAX_OUTBOX_EVENTS = 200;

const MAX_ENTRY_AGE_MS = 86_400_000;
const MAX_OWNER_LENGTH = 1024;
const MAX_STORED_TEXT_LENGTH = 256_000;
const SAMPLE_EVENTS = ["audio_sample", "media_sample", "subscription_sample", "audio_path"] as const;

/** Samples go before milestones. They are taken out of their entries in place, so that entries keep their identity. */
export function pruneOutbox(entries: readonly OutboxEntry[], now: number): OutboxEntry[] {
  const kept = entries.filter(({ at }) => at <= now && now - at < MAX_ENTRY_AGE_MS);
  let excess = countEvents(kept) - MAX_OUTBOX_EVENTS;
  for (const { batch } of kept) {
    if (excess <= 0) break;
    batch.events = batch.events.filter(({ event_type }) => !(isOneOf(SAMPLE_EVENTS, event_type) && excess-- > 0));
  }
  while (countEvents(kept) > MAX_OUTBOX_EVENTS) kept.shift();
  return kept.filter(({ batch }) => batch.events.length > 0);
}

export function countEvents(entries: readonly OutboxEntry[]): number {
  return entries.reduce((count, { batch }) => count + batch.events.length, 0);
}

/** Throws when the text is no JSON. */
export function parseStoredOutbox(text: string): OutboxEntry[] {
  if (!text || text.length > MAX_STORED_TEXT_LENGTH) return [];
  return asList(JSON.parse(text))
    .slice(-MAX_OUTBOX_EVENTS)
    .flatMap((stored) => {
      const { owner, at, batch: storedBatch } = asRecord(stored);
      const batch = validateDiagnosticsBatch(storedBatch);
      return batch && isOwner(owner) && isFiniteNumber(at) ? { owner, at, batch, replayed: true } : [];
    });
}

/** Enough to key, count and order it. Its content is checked when it is loaded. */
export function isStoredOutboxRecord(value: unknown): value is OutboxEntry {
  const { owner, at, batch } = asRecord(value);
  const { call_id, diagnostic_session_id, events } = asRecord(batch);
  const sequences = asList(events).map((event) => asRecord(event).sequence);
  const hasIds = typeof call_id === "string" && typeof diagnostic_session_id === "string";
  const hasEvents = sequences.length > 0 && sequences.length <= MAX_BATCH_EVENTS && sequences.every(isInteger);
  return isOwner(owner) && isFiniteNumber(at) && hasIds && hasEvents;
}

export function outboxRecordKey({ owner, batch }: OutboxEntry): string {
  return JSON.stringify([owner, batch.call_id, batch.diagnostic_session_id, batch.events[0]?.sequence]);
}

export function diffOutboxRecords(before: readonly OutboxEntry[], after: readonly OutboxEntry[]) {
  const texts = new Map(before.map((entry) => [outboxRecordKey(entry), JSON.stringify(entry)]));
  const keptKeys = new Set(after.map(outboxRecordKey));
  return {
    removedKeys: [...texts.keys()].filter((key) => !keptKeys.has(key)),
    changed: after.filter((entry) => texts.get(outboxRecordKey(entry)) !== JSON.stringify(entry)),
  };
}

function isOwner(value: unknown): value is string {
  return typeof value === "string" && value.length <= MAX_OWNER_LENGTH;
}
