/*
 * Drives a diagnostics session against a scripted room on a fake clock and checks the events it
 * sends. The helper builds room, statistics and policy reader, then hands back the collected
 * events with a filter by type. Each test moves the room through states and advances time, so the
 * expected counts and ages follow from the tick, window and policy periods. The session is
 * finished before the real clock returns.
 */
import { ConnectionState, RoomEvent, Track } from "livekit-client";
import { expect, onTestFinished, test, vi } from "vitest";
import { trackRequestKind } from "../../../core/requests/requestTracker.ts";
import { FULL_POLICY, HEADER } from "../testing/diagnosticsSamples.ts";
import { ScriptedRoom } from "../testing/ScriptedRoom.ts";
import { CallDiagnosticsSession } from "./CallDiagnosticsSession.ts";
import type { DiagnosticsPolicy } from "./diagnosticsPolicy.ts";
import type { DiagnosticsBatch, DiagnosticsEvent, DiagnosticsEventType } from "./diagnosticsRecords.ts";
import { recordPublishFailure, reportScreenFrame } from "./diagnosticsRooms.ts";

const ANNA = "11111111-2222-4333-8444-555555555555";
/**
 * Advances the fake clock and also lets promises settle between timers, which the asynchronous
 * ticks and policy reads need.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

/** The room receives sound, and frames on every video track that it has. */
async function running(policy?: DiagnosticsPolicy) {
  vi.useFakeTimers();
  const room = new ScriptedRoom();
  const getStats = vi.fn(async () => {
    const timestamp = performance.now();
    // Counters grow with the clock, here 50 packets a second, so two readings at different times
    // show progress.
    const inbound = { type: "inbound-rtp", timestamp, packetsReceived: timestamp / 20 };
    const videos = [...room.remoteParticipants.values()].flatMap((one) => [...one.videoTrackPublications.values()]);
    const streams = videos.map(({ trackSid: id, track }) => ({
      ...inbound,
      id,
      kind: "video",
      trackIdentifier: track?.mediaStreamTrack.id,
      framesDecoded: timestamp,
    }));
    return new Map([{ ...inbound, id: "voice", kind: "audio" }, ...streams].map((stream) => [stream.id, stream]));
  });
  room.engine.pcManager.publisher.getStats = getStats;
  const events: DiagnosticsEvent[] = [];
  // Each read gives a fresh copy, or undefined when the test runs without a policy.
  const readPolicy = vi.fn(async () => policy && { ...policy });
  const send = async (batch: object) => void events.push(...(batch as DiagnosticsBatch).events);
  const session = new CallDiagnosticsSession(room.asRoom, HEADER, send, readPolicy);
  // Finishing again is harmless for a test that has already ended its session, as only the first
  // call has an effect.
  onTestFinished(() => {
    session.finish();
    vi.useRealTimers();
  });
  // Lets the first tick and the first policy read, both begun in the constructor, settle before
  // the test acts.
  await pass(0);
  const of = (type: DiagnosticsEventType) => events.filter(({ event_type }) => event_type === type);
  return { room, session, events, of, getStats, readPolicy };
}

test("a failed attempt is reported with the class of its error, and none of its words", async () => {
  const { room, session, events } = await running();
  // The code 33 is above the largest accepted one, so the event carries no disconnect_reason. No
  // connection was made yet, so the session stays open for the failure that follows.
  room.emit(RoomEvent.Disconnected, 33);
  session.fail(new Error("websocket to wss://media.example/?access_token=secret timed out"));
  // The session has ended by now, so this connection must add no event.
  room.accept();
  await pass(1000);
  expect(events.map(({ sequence: _, elapsed_ms: __, ...event }) => event)).toEqual([
    { event_type: "attempt_started" },
    { event_type: "disconnected", reason: "unknown" },
    { event_type: "connect_failed", reason: "timeout" },
    { event_type: "ended", reason: "timeout" },
  ]);
  // Finishing must leave neither a timer nor a room listener behind.
  expect([vi.getTimerCount(), room.eventNames()]).toEqual([0, []]);
});

test("sampling is slow and plain until a policy comes, and a failed read keeps that policy", async () => {
  const { room, of, getStats, readPolicy } = await running();
  room.accept();
  // The read at 60 seconds brings the policy and the one at 120 seconds fails.
  readPolicy.mockResolvedValueOnce({ ...FULL_POLICY }).mockRejectedValue(new Error("offline"));
  await pass(59_000);
  // Without a policy the statistics are read at 0, 10, 20, 30, 40 and 50 seconds. The first
  // reading has nothing to be compared with, so six readings give five samples.
  expect([getStats.mock.calls.length, of("audio_sample").length, of("audio_received").length]).toEqual([6, 5, 1]);
  await pass(2000);
  getStats.mockClear();
  const windows = of("media_sample").length;
  await pass(80_000);
  // The clock runs from 61 to 141 seconds: a tick every 2 seconds gives 40 readings, and a window
  // every 10 seconds gives 8 samples. The failed read at 120 seconds changes neither pace.
  expect([getStats.mock.calls.length, of("media_sample").length - windows]).toEqual([40, 8]);

  getStats.mockRejectedValue(new Error("closed"));
  await pass(10_000);
  // Five ticks fail in a row, but one spell gives one event.
  expect(of("stats_unavailable")).toHaveLength(1);
});

test("a failure comes with the samples that led up to it, once, and people are counted, not connections", async () => {
  const { room, of, events } = await running(FULL_POLICY);
  room.accept();
  // Two devices share one user id, and the compact window is left out, so the count stays at 1.
  for (const identity of [`${ANNA}:laptop`, `${ANNA}:phone`, `${HEADER.call_id}:pc:desktop-mini`]) room.enter(identity);
  await pass(45_000);
  recordPublishFailure(room.asRoom, new DOMException("", "NotAllowedError"));
  await pass(10_000);
  room.drop();
  await pass(1000);
  // Windows closed at 10, 20, 30 and 40 seconds. At 45 seconds the first is 35 seconds old and
  // falls out, and the unfinished window comes last with age 0. The drop 10 seconds later brings
  // no second history.
  expect(of("incident_sample").map(({ sample_age_ms }) => sample_age_ms)).toEqual([25_000, 15_000, 5000, 0]);
  expect(of("publish_failed")).toMatchObject([{ reason: "permission", participant_count: 1, policy_mode: "enforce" }]);
  expect(events.slice(-2)).toMatchObject([{ event_type: "disconnected" }, { event_type: "ended", reason: "unknown" }]);
});

test("a reconnection is timed from its first sign, and a shared screen makes its way again after it", async () => {
  const { room, of } = await running(FULL_POLICY);
  room.accept();
  const { track, trackSid } = room.enter("boris:laptop").publish(Track.Source.ScreenShare);
  const showFrame = () => reportScreenFrame(track?.mediaStreamTrack as unknown as MediaStreamTrack, trackSid);
  await pass(4000);
  showFrame();
  showFrame();
  // Frames shown while the room is not connected are ignored, so the one below leaves no "rendered
  // 1".
  room.become(ConnectionState.Reconnecting);
  room.emit(RoomEvent.SignalReconnecting);
  await pass(300);
  room.emit(RoomEvent.Reconnecting);
  showFrame();
  await pass(400);
  room.become(ConnectionState.Connected);
  room.emit(RoomEvent.Reconnected);
  // Two ticks are needed: the first finds the screen again after the reset, and only the second
  // may call it decoded.
  await pass(4000);
  // 300 ms from the signal's loss to the media's, then 400 ms until the return.
  expect(of("reconnected")).toMatchObject([{ reconnect_ms: 700 }]);
  // "published 0" comes twice because the stages start afresh when the publication's media track
  // changes.
  expect(
    of("screen_stage")
      .map((event) => `${event.screen_stage} ${event.screen_epoch}`)
      .join(", "),
  ).toBe("published 0, published 0, subscribed 0, decoded 0, rendered 0, published 1, subscribed 1, decoded 1");
});

test("a call's repeated requests are counted by kind, also across two samples", async () => {
  const { session, of } = await running(FULL_POLICY);
  // Starts a request and returns the function that settles it. This one stays open past the first
  // window.
  const slow = trackRequestKind("/v1/calls/config?fresh=1", "GET");
  trackRequestKind("/v1/calls/config", "GET")("failed");
  trackRequestKind("/v1/calls/config", "POST")("success");
  trackRequestKind("/v1/conversations", "GET")("success");
  await pass(11_000);
  slow("success");
  session.finish();
  await pass(0);
  // The first sample is taken when the window closes at 10 seconds, the second by finish. The open
  // request is not counted as started again, but it still counts as in flight. The POST and the
  // conversations request give no sample.
  expect(of("request_sample")).toMatchObject([
    { request_kind: "configuration", request_started: 2, request_failed: 1, request_max_in_flight: 2 },
    { request_started: 0, request_succeeded: 1, request_failed: 0, request_max_in_flight: 1 },
  ]);
});
