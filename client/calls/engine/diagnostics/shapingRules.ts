// A server is sent only the families of events and fields that its policy asks for.
import { isOneOf } from "../../../../shared/untrusted.ts";
import { AUDIO_PATH_EVENTS, AUDIO_PATH_FIELDS } from "./audioPathFields.ts";
import { type DiagnosticsPolicy, parseDiagnosticsPolicy } from "./diagnosticsPolicy.ts";
import type { BatchHeader, DiagnosticsBatch, DiagnosticsEvent, DiagnosticsEventType } from "./diagnosticsRecords.ts";

/** Undefined is an event that an earlier step has dropped. */
type Shaped = DiagnosticsEvent | undefined;

const FIELD_EVENTS = ["user_feedback", "incident_sample", "connection_check"] as const;
const FIELD_FIELDS = ["issue", "sample_age_ms", "check_route", "check_outcome"];
/**
 * Dropped whole when there is no policy, since version 1 does not carry them.
 */
const VERSION_2_EVENTS = ["media_sample", "policy_changed", "stats_unavailable"] as const;
/**
 * A list of what may pass, not of what must go: a new field stays out of version 1 until it is
 * named here.
 */
const VERSION_1_FIELDS = new Set([
  "sequence",
  "event_type",
  "elapsed_ms",
  "reason",
  "transport",
  "direction",
  "packets_delta",
  "rtt_ms",
  "loss_percent",
  "ws_close_code",
  "disconnect_reason",
]);

const stripAudioDiagnostics = stripping(AUDIO_PATH_EVENTS, AUDIO_PATH_FIELDS);
const stripFieldDiagnostics = stripping(FIELD_EVENTS, FIELD_FIELDS);
const stripConferenceDiagnostics = stripping(
  ["request_sample", "screen_stage", "whiteboard_stage"],
  [
    "request_kind",
    "request_started",
    "request_succeeded",
    "request_failed",
    "request_cancelled",
    "request_max_in_flight",
    "screen_stage",
    "publication_id",
    "screen_epoch",
    "whiteboard_stage",
    "whiteboard_id",
    "whiteboard_operation_id",
  ],
);
/**
 * Takes in the field family too, so an event that goes through this step needs no separate one for
 * field reports.
 */
const stripRecoveryDiagnostics = stripping(
  [...FIELD_EVENTS, "startup_stage", "recovery_result", "subscription_sample"],
  [
    ...FIELD_FIELDS,
    "startup_stage",
    "startup_ms",
    "packet_to_playback_ms",
    "playback_evidence",
    "recovery_kind",
    "recovery_outcome",
    "duration_ms",
    "desired_camera_count",
    "allowed_camera_count",
    "subscribed_camera_count",
    "decoded_camera_count",
    "rendering_camera_count",
    "emitted_samples_delta",
    "decoded_frames_delta",
  ],
);

/** The recorder's rule. Here reports from the field travel with the recovery flag. */
export function shapeRecordedEvent(event: DiagnosticsEvent, policy: DiagnosticsPolicy | undefined): Shaped {
  // Families go first, then the version decides. An event dropped by the first step passes through
  // the second as undefined.
  return shapeForVersion(stripUnwantedFamilies(event, policy), policy);
}

/** The outbox's rule, with the policy of the moment of sending. Here reports from the field have their own flag. */
export function reshapeBatchForPolicy(
  batch: DiagnosticsBatch,
  policySource: unknown,
  replayed: boolean,
): DiagnosticsBatch | undefined {
  // The batch may have been recorded under another policy, so its events are shaped again here.
  // Shaping can only take away: what the recorder left out does not come back.
  const policy = parseDiagnosticsPolicy(policySource);
  const wantsField = policy?.field_diagnostics === 1;
  // A batch from before a restart goes only to a server that asks for field reports, whatever its
  // events are.
  if (replayed && !wantsField) return undefined;
  const events = batch.events.flatMap((stored) => {
    const event = stripUnwantedFamilies(stored, policy);
    // True only with a policy, so an event that skips the version step below cannot end up in a
    // version 1 batch.
    const isWantedWhole = wantsField && isOneOf(FIELD_EVENTS, stored.event_type);
    // With the field flag on and the recovery flag off, a `connection_check` passes whole, while a
    // `startup_stage` is dropped. With the flags the other way round, the opposite happens. Other
    // events lose the field family's fields in either case.
    return (isWantedWhole ? event : shapeForVersion(stripFieldDiagnostics(event), policy)) ?? [];
  });
  if (events.length === 0) return undefined;
  // The old mark is taken off so that the argument alone decides it. The header still carries the
  // old version and events, which `batchOf` overwrites.
  const { replayed: _, ...header } = batch;
  return { ...batchOf(header, events, policy), ...(replayed && { replayed }) };
}

/** A server that has a policy speaks version 2. */
export function batchOf(
  { engine = "js", ...header }: BatchHeader,
  events: DiagnosticsEvent[],
  policy: DiagnosticsPolicy | undefined,
): DiagnosticsBatch {
  // The engine is named only in version 2, as "js" when the header has none. A batch recorded with
  // an engine loses it when it is sent as version 1.
  return policy ? { ...header, engine, version: 2, events } : { ...header, version: 1, events };
}

/**
 * A flag counts only when it is exactly 1, so without a policy both families are taken out.
 */
function stripUnwantedFamilies(event: DiagnosticsEvent, policy: DiagnosticsPolicy | undefined): Shaped {
  const shaped = policy?.audio_diagnostics === 1 ? event : stripAudioDiagnostics(event);
  return policy?.conference_diagnostics === 1 ? shaped : stripConferenceDiagnostics(shaped);
}

function shapeForVersion(event: Shaped, policy: DiagnosticsPolicy | undefined): Shaped {
  if (!policy) return toVersion1Event(event);
  return policy.recovery_diagnostics === 1 ? event : stripRecoveryDiagnostics(event);
}

function toVersion1Event(event: Shaped): Shaped {
  // The list of fields below does not look at event types, so events of the optional families have
  // to be dropped here first.
  const core = stripRecoveryDiagnostics(stripConferenceDiagnostics(stripAudioDiagnostics(event)));
  if (!core || isOneOf(VERSION_2_EVENTS, core.event_type)) return undefined;
  return keepFields(core, (field) => VERSION_1_FIELDS.has(field));
}

/** A step that drops a family's events, and takes its fields out of all others. */
function stripping(types: readonly DiagnosticsEventType[], fields: readonly string[]): (event: Shaped) => Shaped {
  const unwanted = new Set(fields);
  // Passes undefined on, so steps can be nested in any order without a check between them.
  return (event) =>
    event && !types.includes(event.event_type) ? keepFields(event, (field) => !unwanted.has(field)) : undefined;
}

/**
 * Makes a new object, so the stored event keeps its fields and can be shaped again under a later
 * policy.
 */
function keepFields(event: DiagnosticsEvent, isKept: (field: string) => boolean): DiagnosticsEvent {
  return Object.fromEntries(Object.entries(event).filter(([field]) => isKept(field))) as DiagnosticsEvent;
}
