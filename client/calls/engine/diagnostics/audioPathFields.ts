// The phone clients' evidence about their audio path. This client records none, but the format is shared.
import { isFiniteNumber, isOneOf } from "../../../../shared/untrusted.ts";

/** A list of words, the largest number, or "flag". */
const AUDIO_PATH_RULES: Record<string, readonly string[] | number | "flag"> = {
  capture_state: ["unknown", "absent", "enabled", "disabled", "muted", "ended"],
  audio_input: ["unknown", "none", "built_in", "earpiece", "speaker", "headset", "bluetooth", "carplay"],
  audio_output: ["unknown", "none", "earpiece", "speaker", "headset", "bluetooth", "carplay"],
  audio_mode: [
    "unknown",
    "normal",
    "ringing",
    "in_call",
    "in_communication",
    "voice_chat",
    "video_chat",
    "default",
    "other",
  ],
  audio_category: ["unknown", "play_and_record", "playback", "record", "other"],
  microphone_permission: ["unknown", "granted", "denied", "undetermined"],
  app_state: ["unknown", "active", "inactive", "background"],
  room_state: ["unknown", "disconnected", "connecting", "connected", "reconnecting", "signalReconnecting"],
  ui_presentation: [
    "unknown",
    "hidden",
    "incoming",
    "incoming_ringing",
    "outgoing_ringing",
    "join_banner",
    "join_sheet",
    "active_room",
    "terminal_card",
    "active_audio_sheet",
    "active_video_connecting",
    "active_video_native",
    "active_video_room",
    "history_card",
  ],
  ui_connection: ["unknown", "idle", "loading", "ready", "reconnecting", "recovered", "failed"],
  ui_call_status: ["unknown", "ringing", "active", "ended", "declined", "cancelled", "missed"],
  ui_device_state: ["unknown", "ringing", "can_join", "joined", "left"],
  capture_rms: 1,
  capture_duration_ms: 30_000,
  receive_rms: 1,
  send_packets_delta: 10_000_000,
  receive_packets_delta: 10_000_000,
  receive_samples_delta: 1_000_000_000,
  receive_concealed_samples_delta: 1_000_000_000,
  audio_volume: 1,
  audio_sample_rate: 384_000,
  system_microphone_muted: "flag",
  audio_input_available: "flag",
  callkit_audio_active: "flag",
  rtc_audio_enabled: "flag",
  rtc_manual_audio: "flag",
  ui_visible: "flag",
  ui_native_room: "flag",
  ui_call_sheet: "flag",
};

/**
 * Taken from the rules, so a field added there is listed here too.
 */
export const AUDIO_PATH_FIELDS = Object.keys(AUDIO_PATH_RULES);
export const AUDIO_PATH_EVENTS = ["audio_path", "call_ui"] as const;

/**
 * Keeps the known fields whose values fit their rules and silently drops the rest, without
 * rejecting the event. Given capture_rms 0.4, audio_volume 1.5 and ui_visible false, it returns
 * the first and the last, since 1.5 is above the limit of 1.
 */
export function sanitizeAudioPathFields(event: Record<string, unknown>): Record<string, unknown> {
  // Walks the rules and not the event, so a field without a rule can never get through.
  const sound = Object.entries(AUDIO_PATH_RULES).filter(([field, rule]) => {
    const value = event[field];
    // False is a value like true and is kept. An absent flag is undefined and drops out.
    if (rule === "flag") return typeof value === "boolean";
    // A numeric rule is the upper limit, and a list holds the permitted words.
    return typeof rule === "number" ? isNumberUpTo(rule, value) : isOneOf(rule, value);
  });
  // Builds a new object and leaves the event as it was.
  return Object.fromEntries(sound.map(([field]) => [field, event[field]]));
}

/**
 * Both ends are included, so with a limit of 1 the values 0 and 1 pass, while -0.1 and 1.01 do
 * not. Fractions are accepted even where the limit is a whole number.
 */
export function isNumberUpTo(largest: number, value: unknown): value is number {
  return isFiniteNumber(value) && value >= 0 && value <= largest;
}
