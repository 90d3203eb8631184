// All that may ever be said of a call: listed words, bounded numbers and ids. No name, text or address has a place.

export const MAX_BATCH_EVENTS = 20;
/**
 * Sequences start at 1, as the recorder increments before it numbers an event.
 */
export const MAX_SEQUENCE = 100_000;
/**
 * 24 hours. The recorder takes no events past this age of a session, and the recovery tracker
 * clamps its durations to it.
 */
export const MAX_ELAPSED_MS = 86_400_000;
/**
 * The bound is inclusive in effect: the validator test uses 1e9 + 1 as the first value that is
 * dropped.
 */
export const MAX_NUMBER = 1_000_000_000;
export const MAX_PACKETS = 10_000_000;

/**
 * Without the u flag, \w means ASCII letters, digits and underscore, so spaces and other scripts
 * fail. The empty string matches.
 */
export const APP_VERSION_PATTERN = /^[\w.+-]{0,32}$/;
/**
 * The prefix needs at least one character after it: "TR_" alone fails, "TR_a" passes, and 67
 * characters in all is the longest match.
 */
export const PUBLICATION_ID_PATTERN = /^TR_[\w-]{1,64}$/;

export const PLATFORMS = [
  "web",
  "desktop",
  "desktop-windows",
  "desktop-macos",
  "desktop-linux",
  "ios",
  "android",
] as const;
export const CALL_KINDS = ["direct", "conference"] as const;

/**
 * Shared by uplink_level and downlink_level, so a new level becomes valid for both at once.
 */
const LEVELS = ["normal", "reduced", "minimal", "audio_only"] as const;

/**
 * The event type union is derived from this list, so a producer cannot name a type that is missing
 * here without a compile error.
 */
export const EVENT_TYPES = [
  "attempt_started",
  "signal_connected",
  "media_connected",
  "connect_failed",
  "signal_reconnecting",
  "media_reconnecting",
  "reconnected",
  "disconnected",
  "audio_published",
  "audio_received",
  "audio_sample",
  "ended",
  "websocket_closed",
  "publish_failed",
  "media_sample",
  "policy_changed",
  "stats_unavailable",
  "startup_stage",
  "recovery_result",
  "subscription_sample",
  "user_feedback",
  "incident_sample",
  "connection_check",
  "audio_path",
  "call_ui",
  "request_sample",
  "screen_stage",
  "whiteboard_stage",
] as const;

/**
 * The field names are the keys and the allowed words are the values. The const assertion keeps
 * each word as a literal type, without which Listed would widen to string. Names such as
 * startup_stage are both a field here and an event type, so an event of that type can carry the
 * stage in the field of the same name.
 */
export const LISTED_FIELDS = {
  reason: ["unknown", "signal", "media", "timeout", "permission", "device", "client_leave", "server_disconnect"],
  transport: ["unknown", "udp", "tcp", "turn-udp", "turn-tcp", "turn-tls"],
  direction: ["send", "receive"],
  media: ["audio", "video"],
  policy_mode: ["off", "observe", "enforce"],
  uplink_level: LEVELS,
  downlink_level: LEVELS,
  startup_stage: ["user_intent", "token_ready", "media_connected", "audio_published", "first_packet", "decoded_audio"],
  playback_evidence: ["rtp", "decoded", "rendered"],
  recovery_kind: ["audio", "video", "buffer"],
  recovery_outcome: ["recovered", "timed_out", "inconclusive"],
  check_route: ["api", "stun", "turn-udp", "turn-tcp", "turn-tls"],
  check_outcome: ["reachable", "failed", "unavailable"],
  issue: ["cannot_connect", "cannot_hear", "not_heard", "interrupted_audio", "delayed_audio", "frozen_video"],
  request_kind: ["configuration", "roster", "whiteboard"],
  screen_stage: ["published", "subscribed", "decoded", "rendered"],
  whiteboard_stage: ["visible", "state_received", "create_started", "server_completed"],
} as const;

/**
 * The types say only that these are numbers. NaN and values out of range still compile and have to
 * be caught when a batch is validated.
 */
export const NUMBER_FIELDS = [
  "packets_delta",
  "rtt_ms",
  "loss_percent",
  "ws_close_code",
  "disconnect_reason",
  "participant_count",
  "reconnect_ms",
  "subscription_count",
  "startup_ms",
  "packet_to_playback_ms",
  "duration_ms",
  "desired_camera_count",
  "allowed_camera_count",
  "subscribed_camera_count",
  "decoded_camera_count",
  "rendering_camera_count",
  "bitrate_bps",
  "available_bitrate_bps",
  "jitter_ms",
  "jitter_buffer_ms",
  "jitter_buffer_target_ms",
  "jitter_buffer_minimum_ms",
  "jitter_buffer_max_ms",
  "concealment_percent",
  "acceleration_samples",
  "deceleration_samples",
  "freeze_ms",
  "emitted_samples_delta",
  "decoded_frames_delta",
  "stream_count",
  "sample_age_ms",
  "request_started",
  "request_succeeded",
  "request_failed",
  "request_cancelled",
  "request_max_in_flight",
  "screen_epoch",
] as const;

export const FLAG_FIELDS = ["bandwidth_limited", "cpu_limited"] as const;
/**
 * Kept apart from publication_id, which has a pattern of its own above, though all three are typed
 * as strings.
 */
export const WHITEBOARD_ID_FIELDS = ["whiteboard_id", "whiteboard_operation_id"] as const;

/**
 * Picks the words of one field as a union: Listed<"media"> is "audio" | "video".
 */
export type Listed<Field extends keyof typeof LISTED_FIELDS> = (typeof LISTED_FIELDS)[Field][number];
export type DiagnosticsEventType = (typeof EVENT_TYPES)[number];
export type DiagnosticsCallKind = (typeof CALL_KINDS)[number];

/** An event as its producer gives it. A field that is undefined is not sent. */
export type UnnumberedEvent = { event_type: DiagnosticsEventType } & {
  /**
   * The const assertion makes the source keys readonly, and a mapped type would inherit that;
   * removing it lets a producer fill in an event step by step.
   */
  -readonly [Field in keyof typeof LISTED_FIELDS]?: Listed<Field>;
} & Partial<
    Record<(typeof NUMBER_FIELDS)[number], number> &
      Record<(typeof FLAG_FIELDS)[number], boolean> &
      Record<(typeof WHITEBOARD_ID_FIELDS)[number] | "publication_id", string>
  >;

/**
 * The recorder adds both numbers. The sequence is also how the outbox recognises an event it
 * already holds, so it must stay the same when a batch is handed over again.
 */
export type DiagnosticsEvent = UnnumberedEvent & { sequence: number; elapsed_ms: number };

/**
 * Returns nothing, so a producer cannot tell whether its event was kept, and need not wait for it.
 */
export type RecordEvent = (event: UnnumberedEvent) => void;

/**
 * What stays the same for all batches of one session. The outbox takes two batches as one
 * session's when both call_id and diagnostic_session_id match.
 */
export interface BatchHeader {
  call_id: string;
  call_kind: DiagnosticsCallKind;
  diagnostic_session_id: string;
  platform: (typeof PLATFORMS)[number];
  /**
   * Optional, so a value that fails APP_VERSION_PATTERN can be left out without losing the batch.
   */
  app_version?: string;
  /** In version 2 only. */
  engine?: "js" | "android-native";
}

/**
 * The one shape shared by recorder, outbox and sending. The same stored batch may be sent in
 * another version than it was recorded in, as it is reshaped for the policy of the moment.
 */
export interface DiagnosticsBatch extends BatchHeader {
  version: 1 | 2;
  /** The batch is from an earlier run, or has waited long. */
  replayed?: true;
  /**
   * The recorder puts in at most MAX_BATCH_EVENTS, and the validator cuts a longer list to that
   * length.
   */
  events: DiagnosticsEvent[];
}
