/*
 * Checks an unknown value against the diagnostics format and copies what passes into a new batch.
 * A wrong header field rejects the whole batch, a wrong event is dropped alone, and a wrong
 * optional field is left out of its event. A batch in which no event survives is rejected as well.
 */
import { asList, isInteger, isOneOf, isRecord } from "../../../../shared/untrusted.ts";
import { AUDIO_PATH_EVENTS, isNumberUpTo, sanitizeAudioPathFields } from "./audioPathFields.ts";
import {
  APP_VERSION_PATTERN,
  CALL_KINDS,
  type DiagnosticsBatch,
  type DiagnosticsEvent,
  EVENT_TYPES,
  FLAG_FIELDS,
  LISTED_FIELDS,
  MAX_BATCH_EVENTS,
  MAX_ELAPSED_MS,
  MAX_NUMBER,
  MAX_SEQUENCE,
  NUMBER_FIELDS,
  PLATFORMS,
  PUBLICATION_ID_PATTERN,
  WHITEBOARD_ID_FIELDS,
} from "./diagnosticsRecords.ts";

type FieldCheck = [field: string, passes: (value: unknown) => boolean];

const UUID_PATTERN = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i;
const MAX_WHITEBOARD_ID_LENGTH = 128;

/**
 * One check for each optional field of an event. A field without an entry here is dropped by
 * cleanEvent, so a new field has to be added to one of these lists.
 */
const FIELD_CHECKS = new Map([
  ...Object.entries(LISTED_FIELDS).map(([field, words]): FieldCheck => [field, (value) => isOneOf(words, value)]),
  ...NUMBER_FIELDS.map((field): FieldCheck => [field, (value) => isNumberUpTo(MAX_NUMBER, value)]),
  ...FLAG_FIELDS.map((field): FieldCheck => [field, (value) => typeof value === "boolean"]),
  ...WHITEBOARD_ID_FIELDS.map((field): FieldCheck => [field, isWhiteboardId]),
  ["publication_id", (value) => matches(PUBLICATION_ID_PATTERN, value)],
]);

/** Builds the batch afresh from what the format knows, so that nothing else is ever stored or sent. */
export function validateDiagnosticsBatch(value: unknown): DiagnosticsBatch | undefined {
  if (!isRecord(value)) return undefined;
  const { version, call_id, diagnostic_session_id, platform, call_kind, app_version } = value;
  if (!isOneOf([1, 2], version) || !isOneOf(PLATFORMS, platform) || !isOneOf(CALL_KINDS, call_kind)) return undefined;
  if (!matches(UUID_PATTERN, call_id) || !matches(UUID_PATTERN, diagnostic_session_id)) return undefined;
  // Cut before cleaning, so the limit also bounds the work, and invalid events use up places.
  const events = asList(value.events)
    .slice(0, MAX_BATCH_EVENTS)
    .flatMap((event) => cleanEvent(event) ?? []);
  if (events.length === 0) return undefined;

  const batch: DiagnosticsBatch = { version, call_id, diagnostic_session_id, platform, call_kind, events };
  // Version 1 carries no engine. In version 2 anything but the one native name becomes "js".
  if (version === 2) batch.engine = value.engine === "android-native" ? value.engine : "js";
  if (matches(APP_VERSION_PATTERN, app_version)) batch.app_version = app_version;
  return batch;
}

function cleanEvent(event: unknown): DiagnosticsEvent | undefined {
  if (!isRecord(event)) return undefined;
  const { event_type, sequence, elapsed_ms } = event;
  if (!isOneOf(EVENT_TYPES, event_type) || !isNumberUpTo(MAX_ELAPSED_MS, elapsed_ms)) return undefined;
  if (!isInteger(sequence) || sequence < 1 || sequence > MAX_SEQUENCE) return undefined;
  // The audio path fields are added only for the events that may have them; for others the spread
  // of false adds nothing.
  return {
    sequence,
    elapsed_ms,
    event_type,
    ...Object.fromEntries(Object.entries(event).filter(([field, value]) => FIELD_CHECKS.get(field)?.(value))),
    ...(isOneOf(AUDIO_PATH_EVENTS, event_type) && sanitizeAudioPathFields(event)),
  };
}

function isWhiteboardId(value: unknown): boolean {
  return typeof value === "string" && value.length <= MAX_WHITEBOARD_ID_LENGTH;
}

/**
 * The patterns must not have the g or y flag, as test would then carry its position from one call
 * to the next.
 */
function matches(pattern: RegExp, value: unknown): value is string {
  return typeof value === "string" && pattern.test(value);
}
