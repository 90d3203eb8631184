import { ConnectionState, EngineEvent, Track } from "livekit-client";
import { describe, expect, test, vi } from "vitest";
import { diagnosticsRooms } from "../diagnostics/diagnosticsRooms.ts";
import { releaseAllCallRooms } from "../room/callRoomRegistry.ts";
import { CONFERENCE, ME, type ScriptedCall, scriptedCall } from "../testing/scriptedCall.ts";

const MUTED = { endpoints: [{ ...ME, microphone_muted: true }] };
const ENGINE_TIMEOUT = new Error("publishing rejected as engine not connected within timeout");

async function connectedCall(start?: Parameters<typeof scriptedCall>[0]) {
  const call = await scriptedCall(start);
  await call.connect();
  return call;
}

const onAir = (call: ScriptedCall) => call.devices.live("audio").filter(({ enabled }) => enabled);
const reportedMuted = (call: ScriptedCall) => call.reports.flatMap(({ microphoneMuted }) => microphoneMuted ?? []);
const publishedTrack = (call: ScriptedCall) =>
  call.room.localParticipant.getTrackPublication(Track.Source.Microphone)?.track;

function unmute(call: ScriptedCall, ms?: number) {
  call.handle.setMicrophoneMuted(false);
  return call.pass(ms);
}

describe("muting", () => {
  test("captures while connecting, but is on air only in the room", async () => {
    const call = await scriptedCall();
    expect([call.devices.live().length, onAir(call).length]).toEqual([1, 0]);
    expect(call.handle.pendingMicrophoneMuted).toBe(false);
    await call.connect();
    expect([onAir(call).length, reportedMuted(call)]).toEqual([1, [true, false]]);
  });

  test("opens with a room that took a minute to connect", async () => {
    const call = await scriptedCall();
    await call.pass(60_000);
    expect(call.handle).toMatchObject({ pendingMicrophoneMuted: false, mediaError: "" });
    await call.connect();
    expect([onAir(call).length, call.handle.pendingMicrophoneMuted]).toEqual([1, null]);
  });

  test("one that is asked for while only the signalling is away opens when that is back, however late", async () => {
    const call = await connectedCall({ call: MUTED });
    call.room.become(ConnectionState.SignalReconnecting);
    await unmute(call, 60_000);
    call.room.become(ConnectionState.Connected);
    await call.pass();
    expect([onAir(call).length, call.handle.pendingMicrophoneMuted]).toEqual([1, null]);
  });

  test("a mute silences before anything is awaited, cannot be undone by others, and keeps the capture for later", async () => {
    const call = await connectedCall();
    call.handle.setMicrophoneMuted(true);
    expect([onAir(call), reportedMuted(call).at(-1)]).toEqual([[], true]);
    await call.pass();
    await publishedTrack(call)?.unmute();
    expect(onAir(call)).toEqual([]);

    await unmute(call);
    expect([onAir(call).length, call.devices.opened.length]).toEqual([1, 1]);
    expect(call.handle).toMatchObject({ selfMicrophoneMuted: false, pendingMicrophoneMuted: null });
  });

  test("whoever muted, hung up and is called back is heard again", async () => {
    const call = await connectedCall();
    call.handle.setMicrophoneMuted(true);
    await call.update({ call: { current_device_state: "left", join_token: "", endpoints: [] } });
    await call.update({ call: { current_device_state: "joined", join_token: "token-2", endpoints: [ME] } });
    await call.connect();
    expect(onAir(call)).toHaveLength(1);
  });

  test("a mute by the server is told to whoever was heard, and only the user ends it", async () => {
    const call = await connectedCall();
    const publication = call.room.localParticipant.getTrackPublication(Track.Source.Microphone);
    await publication?.track?.mute();
    call.room.engine.emit(EngineEvent.RemoteMute, publication?.trackSid, true);
    await call.pass(6000);
    expect([onAir(call), reportedMuted(call).at(-1)]).toEqual([[], true]);
    expect(call.handle.mediaError).toMatch(/^Вам выключили микрофон/);
    await unmute(call);
    expect([onAir(call).length, call.handle.mediaError]).toEqual([1, ""]);

    call.handle.setMicrophoneMuted(true);
    await call.pass();
    call.room.engine.emit(EngineEvent.RemoteMute, publication?.trackSid, true);
    await call.pass();
    expect(call.handle.mediaError).toBe("");
  });

  test("between two rooms it shows as opening, and a mute made then holds", async () => {
    const call = await connectedCall();
    call.room.drop();
    await call.pass();
    expect(call.handle.pendingMicrophoneMuted).toBe(false);
    call.handle.setMicrophoneMuted(true);
    await call.pass();
    expect(call.handle.pendingMicrophoneMuted).toBeNull();
    await call.pass(1000);
    await call.connect();
    expect([call.handle.roomState, call.devices.live()]).toEqual(["connected", []]);
  });

  test("a mute wins at whatever step of an unmute it comes, and so does an unmute after it", async () => {
    const call = await connectedCall({ call: MUTED });
    for (const isLastMute of [true, false]) {
      for (let steps = 0; steps < 45; steps++) {
        call.handle.setMicrophoneDevice("default");
        call.handle.setMicrophoneMuted(false);
        for (let step = 0; step < steps; step++) await Promise.resolve();
        call.handle.setMicrophoneMuted(true);
        call.reports.length = 0;
        if (!isLastMute) call.handle.setMicrophoneMuted(false);
        await call.pass();
        expect({ steps, onAir: onAir(call).length, told: reportedMuted(call).at(-1) }).toEqual({
          steps,
          onAir: isLastMute ? 0 : 1,
          told: isLastMute,
        });
        expect(call.handle).toMatchObject({ pendingMicrophoneMuted: null, mediaError: "" });
        call.handle.setMicrophoneMuted(true);
        await call.pass();
      }
    }
    expect(call.devices.live()).toHaveLength(1);
  });

  test.each<[string, (call: ScriptedCall) => unknown, RegExp]>([
    ["a mute", (call) => call.handle.setMicrophoneMuted(true), /^$/],
    ["hanging up", () => releaseAllCallRooms(), /^$/],
    ["thirty seconds", (call) => call.pass(30_000), /за 30 секунд/],
  ])("a prompt that is answered after %s opens nothing", async (_, interrupt, error) => {
    const call = await connectedCall({ call: MUTED });
    const allow = call.devices.holdNext();
    await unmute(call);
    expect(call.handle.pendingMicrophoneMuted).toBe(false);
    await interrupt(call);
    allow();
    await call.pass(10_000);
    expect([call.devices.opened.length, call.devices.live()]).toEqual([1, []]);
    expect(reportedMuted(call)).not.toContain(false);
    expect(call.handle).toMatchObject({ pendingMicrophoneMuted: null, mediaError: expect.stringMatching(error) });
  });
});

describe("failures", () => {
  async function answering(prepare: (call: ScriptedCall) => void, record = {}) {
    const call = await scriptedCall({ liveKitUrl: "", configurationPending: true, call: record });
    prepare(call);
    await call.update({ liveKitUrl: "wss://media.example" });
    await call.connect();
    await call.pass(10_000);
    return call;
  }

  test.each([
    ["NotAllowedError", /^Нет доступа/],
    ["AbortError", /capture failed for microphone/],
  ])("a %s that comes before the room is connected is still shown afterwards", async (name, error) => {
    const call = await answering(({ devices }) => devices.failNext(name));
    expect(call.handle).toMatchObject({ selfMicrophoneMuted: true, mediaError: expect.stringMatching(error) });
    expect([call.devices.requests.length, reportedMuted(call).at(-1)]).toEqual([1, true]);
    await unmute(call);
    expect(call.handle).toMatchObject({ selfMicrophoneMuted: false, mediaError: "" });
  });

  test("of a microphone and a camera that are both refused, the microphone is told of", async () => {
    const call = await answering(({ devices }) => devices.failNext("NotAllowedError", "NotAllowedError"), {
      endpoints: [{ ...ME, video_enabled: true, camera_muted: false }],
    });
    expect(call.devices.requests.map(({ video }) => Boolean(video))).toEqual([false, true]);
    expect(call.handle.mediaError).toContain("Нет доступа к микрофону");
  });

  test("somebody who reads the browser's prompt slowly is not asked again", async () => {
    const call = await answering(({ devices }) => devices.holdNext());
    expect(call.devices.requests).toHaveLength(1);
  });

  test("the diagnostics learn of which kind a failure was, of the microphone as of the camera", async () => {
    const call = await connectedCall({ call: MUTED });
    const event = vi.fn();
    diagnosticsRooms.set(call.room.asRoom, { event, screenFrame() {}, socketClosed() {} });
    call.devices.failNext("NotAllowedError", "NotFoundError");
    await unmute(call);
    call.handle.setVideoEnabled(true);
    await call.pass();
    const failure = { event_type: "publish_failed" };
    expect(event.mock.calls).toEqual([[{ ...failure, reason: "permission" }], [{ ...failure, reason: "device" }]]);

    await unmute(call);
    event.mockClear();
    const track = publishedTrack(call);
    if (track) vi.spyOn(track, "mute").mockRejectedValue(new Error("The device is gone"));
    call.handle.setMicrophoneMuted(true);
    await call.pass();
    expect([call.handle.mediaError, event.mock.calls]).toEqual(["The device is gone", []]);
  });

  test("what the system forbids is not even tried", async () => {
    const ensureMediaAccess = vi.fn().mockResolvedValue({ microphone: "denied", platform: "darwin" });
    const call = await connectedCall({ desktop: { ensureMediaAccess } });
    expect([call.devices.requests, call.handle.mediaError]).toEqual([[], expect.stringMatching(/доступ к микрофону/)]);
  });

  test.each([
    { timeouts: 2, live: 1, error: /^$/ },
    { timeouts: 3, live: 0, error: /^Вошли в конференцию без микрофона/ },
  ])("$timeouts time-outs while publishing leave $live capture(s)", async ({ timeouts, live, error }) => {
    const call = await connectedCall({ call: CONFERENCE });
    call.room.localParticipant.publishFailures.push(...Array<Error>(timeouts).fill(ENGINE_TIMEOUT));
    await unmute(call, 750);
    expect([call.devices.live().length, call.handle.mediaError]).toEqual([live, expect.stringMatching(error)]);
  });

  test("a microphone that dies is opened again, and after three failures the user is told", async () => {
    const call = await connectedCall();
    onAir(call)[0]?.end();
    await call.pass();
    expect([call.handle.selfMicrophoneMuted, reportedMuted(call).at(-1)]).toEqual([true, true]);
    await call.pass(2500);
    expect([onAir(call).length, reportedMuted(call).at(-1)]).toEqual([1, false]);
    expect(call.room.localParticipant.audioTrackPublications.size).toBe(1);

    call.devices.failNext("NotFoundError", "NotFoundError", "NotFoundError");
    onAir(call)[0]?.end();
    await call.pass(5000);
    expect(call.handle.mediaError).toBe("");
    await call.pass(60_000);
    expect([onAir(call), call.handle.mediaError]).toEqual([[], expect.stringContaining("перестала публиковаться")]);
  });
});

describe("in a conference", () => {
  async function reconnect(call: ScriptedCall) {
    call.handle.retryConnection();
    await call.pass();
    await call.connect();
    await call.pass(10_000);
  }

  test("only the user opens the microphone, and what they opened comes back with a new room", async () => {
    const call = await connectedCall({ call: CONFERENCE });
    await reconnect(call);
    call.handle.setMicrophoneDevice("headset");
    await call.pass(10_000);
    expect(call.devices.opened).toEqual([]);

    await unmute(call);
    await reconnect(call);
    expect(onAir(call).map(({ deviceId }) => deviceId)).toEqual(["headset"]);
  });

  test("whoever comes back from a look at another call is silent, and the record no longer says otherwise", async () => {
    const asLeft = { ...ME, microphone_muted: false, camera_muted: false, video_enabled: true };
    const call = await connectedCall({ call: { ...CONFERENCE, endpoints: [asLeft] } });
    expect(call.devices.requests).toEqual([]);
    const told = { microphoneMuted: true, cameraMuted: true, videoEnabled: false };
    expect(Object.assign({}, ...call.reports)).toEqual(told);
  });

  test.each([
    { case: "is restored once", onAir: 1 },
    { case: "yields to a mute", mutesFirst: true, onAir: 0 },
    { case: "is ignored when only presenting", presentation_only: true, onAir: 0 },
  ])("a microphone that was on before a reload $case", async ({ mutesFirst, presentation_only, onAir: count }) => {
    const onResumeMediaApplied = vi.fn();
    const resumeMedia = { key: "reload", microphoneMuted: false, videoEnabled: false };
    const call = await scriptedCall({ call: { ...CONFERENCE, presentation_only }, resumeMedia, onResumeMediaApplied });
    expect(call.handle.pendingMicrophoneMuted).toBe(presentation_only ? null : false);
    if (mutesFirst) call.handle.setMicrophoneMuted(true);
    await call.connect();
    await call.update({});
    expect(onAir(call)).toHaveLength(count);
    expect(onResumeMediaApplied.mock.calls).toEqual(presentation_only ? [] : [["reload"]]);
  });
});
