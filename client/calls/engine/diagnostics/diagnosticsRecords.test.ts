/*
 * Checks the two gates a batch goes through: the validator, which keeps listed fields with allowed
 * values, and the shaping rules, which cut events down to what a server's policy asks for. Shaping
 * is tried both for a single event as it is recorded and for a whole batch as it is sent. The
 * samples start from a shared header and policies, so each case differs by the few values it sets.
 */
import { expect, test } from "vitest";
import { BARE_POLICY, batchWith, FULL_POLICY, HEADER } from "../testing/diagnosticsSamples.ts";
import { reshapeBatchForPolicy, shapeRecordedEvent } from "./shapingRules.ts";
import { validateDiagnosticsBatch } from "./validateDiagnosticsBatch.ts";

/**
 * The smallest event that is accepted; the cases below add a fault or a field to it.
 */
const ENDED = { sequence: 1, elapsed_ms: 0, event_type: "ended" };

test("nothing passes the validator that the format does not list", () => {
  // Listed names with foreign values, an unlisted name, and a key that every plain object
  // inherits: a lookup that took inherited keys for listed ones would let the last through.
  const stray = {
    reason: "wss://media.example/?access_token=secret",
    name: "Анна",
    publication_id: "Анна",
    constructor: 1,
  };
  // A bad field costs just that field, while a bad sequence, time or type costs the whole event.
  // The capture_rms value survives on audio_path but not on ended.
  const events = [
    { ...ENDED, ...stray, transport: "udp", rtt_ms: 1e9 + 1, loss_percent: Number.NaN, capture_rms: 0.5 },
    { ...ENDED, event_type: "audio_path", capture_rms: 0.5, audio_volume: 2, audio_input: "Наушники Анны" },
    ...[{ sequence: 0 }, { sequence: 2.5 }, { elapsed_ms: 86_400_001 }, { event_type: "log" }].map((fault) => ({
      ...ENDED,
      ...fault,
    })),
  ];
  // The space in app_version breaks its pattern, and engine and replayed do not survive in version
  // 1, so all three vanish while the batch stays valid.
  const given = {
    ...HEADER,
    version: 1,
    engine: "js",
    app_version: "1.0 beta",
    replayed: true,
    token: "secret",
    events,
  };
  expect(validateDiagnosticsBatch(given)).toStrictEqual({
    ...HEADER,
    version: 1,
    events: [
      { ...ENDED, transport: "udp" },
      { ...ENDED, event_type: "audio_path", capture_rms: 0.5 },
    ],
  });
  // Surplus events are cut to 20 instead of failing the batch. They all carry sequence 1, so
  // repeated numbers are not filtered here.
  expect(validateDiagnosticsBatch({ ...given, events: Array(25).fill(ENDED) })?.events).toHaveLength(20);
  // These faults void the whole batch: an id without its hyphens, an unknown version, and an event
  // that is no object.
  for (const fault of [{ call_id: HEADER.call_id.replaceAll("-", "") }, { version: 3 }, { events: [null] }])
    expect(validateDiagnosticsBatch({ ...given, ...fault })).toBeUndefined();
});

/**
 * One event for each family that a policy can switch, next to two that need no flag.
 */
const MIXED = batchWith(["ended", "media_sample", "startup_stage", "incident_sample", "screen_stage", "call_ui"]);

// Columns are the title, the policy, what passes when recorded and what passes when a batch is
// reshaped. They differ for incident_sample: the recovery flag lets it be recorded, but the field
// flag decides whether it is sent.
test.each([
  ["no policy", undefined, "ended", "ended"],
  ["flags that are not 1", { ...BARE_POLICY, recovery_diagnostics: true }, "ended media_sample", "ended media_sample"],
  [
    "recovery",
    { ...BARE_POLICY, recovery_diagnostics: 1 },
    "ended media_sample startup_stage incident_sample",
    "ended media_sample startup_stage",
  ],
  ["field", { ...BARE_POLICY, field_diagnostics: 1 }, "ended media_sample", "ended media_sample incident_sample"],
  [
    "conference and audio",
    { ...BARE_POLICY, conference_diagnostics: 1, audio_diagnostics: 1 },
    "ended media_sample screen_stage call_ui",
    "ended media_sample screen_stage call_ui",
  ],
])("a server with %s gets only what it asks for", (_, policy, recorded, stored) => {
  // An event that is refused gives undefined, which becomes an empty list here and so leaves no
  // gap in the joined text.
  expect(MIXED.events.flatMap((event) => shapeRecordedEvent(event, policy)?.event_type ?? []).join(" ")).toBe(recorded);
  expect(
    reshapeBatchForPolicy(MIXED, policy, false)
      ?.events.map(({ event_type }) => event_type)
      .join(" "),
  ).toBe(stored);
});

test("a stored batch takes the form of the policy that holds when it is sent", () => {
  // Each stricter policy strips more: the full one keeps both durations, the bare one loses
  // duration_ms, and no policy loses reconnect_ms too and falls back to version 1.
  const batch = batchWith([{ event_type: "ended", reason: "media", reconnect_ms: 5, duration_ms: 7 }]);
  const event = { ...ENDED, reason: "media" };
  expect(reshapeBatchForPolicy(batch, undefined, false)).toStrictEqual({ ...HEADER, version: 1, events: [event] });
  expect(reshapeBatchForPolicy(batch, BARE_POLICY, false)?.events).toStrictEqual([{ ...event, reconnect_ms: 5 }]);
  // A replayed batch is withheld altogether under the bare policy, although the same batch passes
  // when it is fresh.
  expect(reshapeBatchForPolicy(batch, BARE_POLICY, true)).toBeUndefined();
  expect(reshapeBatchForPolicy(batch, FULL_POLICY, true)).toStrictEqual({ ...batch, replayed: true });
});
