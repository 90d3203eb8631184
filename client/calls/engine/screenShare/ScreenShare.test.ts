import { ConnectionState, DisconnectReason, EngineEvent, RoomEvent, Track } from "livekit-client";
import { beforeEach, describe, expect, test, vi } from "vitest";
import type { DesktopBridge } from "../../../../shared/desktop/bridge.ts";
import { apiSendCallQualityEvents } from "../../../core/endpoints/calls.ts";
import { releaseAllCallRooms } from "../room/callRoomRegistry.ts";
import type { FakeTrack } from "../testing/fakeTracks.ts";
import { FakePublication } from "../testing/ScriptedRoom.ts";
import { endpointOf, ME, type ScriptedCall, scriptedCall } from "../testing/scriptedCall.ts";

vi.mock("../../../core/endpoints/calls.ts");

const send = vi.mocked(apiSendCallQualityEvents);
const OLGA = endpointOf("olga", { display_name: "Ольга" });

beforeEach(() => void send.mockReset().mockResolvedValue());

async function connectedCall(desktop?: Partial<DesktopBridge>) {
  const call = await scriptedCall({ desktop, call: { endpoints: [ME, OLGA] } });
  const olga = call.room.enter("olga:laptop");
  await call.connect();
  return Object.assign(call, { olga });
}

function share(call: ScriptedCall) {
  void call.handle.startScreenShare();
  return call.pass();
}

/** What the screen says, how many captures are live, and how many screens the room carries. */
function sharing({ handle, devices, room }: ScriptedCall) {
  const live = devices.live("video").length;
  expect(handle.isScreenSharing).toBe(live > 0);
  return [handle.screenShareLifecycleState, live, room.localParticipant.videoTrackPublications.size];
}

function sentEvents(): string[] {
  const records = send.mock.calls.flatMap(([events]) => events as Record<string, string>[]);
  return records.map((record) => [record.event_type, record.recovery_outcome].join(" ").trim());
}

test("a share starts once for two presses, and its stop ends the capture at once and is announced", async () => {
  const call = await connectedCall();
  void call.handle.startScreenShare();
  await share(call);
  expect(sharing(call)).toEqual(["active", 1, 1]);
  expect(call.devices.opened.filter(({ kind }) => kind === "video")).toHaveLength(1);
  expect(call.handle.screenShareParticipant?.user_id).toBe("me");
  const sid = call.handle.screenShareTrack?.sid;

  void call.handle.stopScreenShare();
  expect(call.devices.live("video")).toEqual([]);
  await call.pass();
  expect(sharing(call)).toEqual(["idle", 0, 0]);
  const announcement = new TextDecoder().decode(call.room.localParticipant.sentData[0]?.payload);
  expect(JSON.parse(announcement)).toEqual({ version: 1, kind: "stopped", trackSids: [sid] });
  expect(sentEvents()).toEqual(["share_started", "share_stopped manual", "summary manual"]);
});

test("a start waits for a stop that is still running", async () => {
  const forgotten = Promise.withResolvers<{ ok: boolean }>();
  const call = await connectedCall({ clearScreenShareRecoverySource: () => forgotten.promise });
  await share(call);
  void call.handle.stopScreenShare();
  await share(call);
  expect(sharing(call)).toEqual(["stopping", 0, 0]);
  forgotten.resolve({ ok: true });
  await call.pass(500);
  expect(sharing(call)).toEqual(["active", 1, 1]);
  expect(sentEvents().slice(-2)).toEqual(["summary manual", "share_started"]);
});

describe.each<[string, (call: ScriptedCall) => unknown]>([
  ["a stop", (call) => void call.handle.stopScreenShare()],
  ["the end of the call", (call) => call.update({ call: { status: "ended" } })],
  ["signing out", () => releaseAllCallRooms()],
  ["the view going away", (call) => call.unmount()],
])("nothing is captured after %s", (_, end) => {
  test.each([false, true])("picker answered late: %s", async (late) => {
    const call = await connectedCall();
    const choose = call.devices.holdNext();
    if (!late) choose();
    await share(call);
    await end(call);
    choose();
    await call.pass();
    expect(sharing(call)).toEqual(["idle", 0, 0]);
  });
});

const access = (platform: string, screen: "granted" | "denied"): Partial<DesktopBridge> => ({
  ensureMediaAccess: async () => ({ camera: "granted", microphone: "granted", screen, platform }),
});

test.each([
  [undefined, "idle", /^$/],
  [access("win32", "granted"), "idle", /^$/],
  [access("darwin", "granted"), "failed", /доступ к записи экрана уже выдан/],
  [access("darwin", "denied"), "failed", /^Нет доступа к записи экрана/],
])("a refused capture says what to do, and a closed picker nothing (%#)", async (desktop, state, text) => {
  const call = await connectedCall(desktop);
  call.devices.failNext("NotAllowedError");
  await share(call);
  expect(sharing(call)).toEqual([state, 0, 0]);
  expect(call.handle.mediaError).toMatch(text);
  expect(sentEvents()).toEqual(["summary failed"]);
});

test("the desktop captures without constraints when the system refuses them", async () => {
  const call = await connectedCall({});
  call.devices.failNext("OverconstrainedError");
  await share(call);
  expect(sharing(call)).toEqual(["active", 1, 1]);
});

test("only one person shares: the later one takes over without a word, and nobody starts meanwhile", async () => {
  const call = await connectedCall();
  await share(call);
  const screen = call.olga.publish(Track.Source.ScreenShare);
  await call.pass();
  expect([...sharing(call), call.handle.mediaError]).toEqual(["idle", 0, 0, ""]);
  await share(call);
  expect(sharing(call)).toEqual(["idle", 0, 0]);
  expect(call.handle.mediaError).toContain("Ольга уже показывает экран");
  call.olga.unpublish(screen);
  await call.pass();
  expect(call.handle.mediaError).toBe("");

  call.olga.publish(Track.Source.ScreenShare);
  await share(call);
  expect(call.handle.mediaError).toContain("Ольга уже показывает экран");
  // She leaves while this device is cut off.
  call.room.drop(true);
  await call.pass(400);
  await call.connect();
  expect(call.handle.mediaError).toBe("");
});

test.each([false, true])(
  "an outage takes the screen off air until it is known whether another is shown: %s",
  async (isOther) => {
    const call = await connectedCall();
    await share(call);
    call.room.become(ConnectionState.Reconnecting);
    call.room.engine.emit(EngineEvent.SignalConnected);
    await call.pass();
    expect(sharing(call)).toEqual(["recovering_publication", 1, 0]);
    // Such news comes only once the room is connected.
    const shown = new FakePublication(Track.Source.ScreenShare);
    if (isOther) call.olga.trackPublications.set(shown.trackSid, shown);
    call.room.become(ConnectionState.Connected);
    await call.pass(500);
    expect(sharing(call)).toEqual(isOther ? ["idle", 0, 0] : ["active", 1, 1]);
  },
);

test("the same capture goes into the next room, also when the picker was open during the loss", async () => {
  const call = await connectedCall();
  const choose = call.devices.holdNext();
  await share(call);
  call.handle.retryConnection();
  choose();
  await call.pass(1000);
  expect(sharing(call)).toEqual(["recovering_publication", 1, 0]);
  call.room.enter("olga:laptop");
  await call.connect();
  const { screenShareTrack, screenShareContinuity } = call.handle;
  expect(sharing(call)).toEqual(["active", 1, 1]);

  call.room.drop(call.room.options.stopLocalTrackOnUnpublish);
  await call.pass(400);
  expect(sharing(call)).toEqual(["recovering_publication", 1, 0]);
  await call.connect();
  await call.pass(500);
  expect(sharing(call)).toEqual(["active", 1, 1]);
  expect(call.handle.screenShareTrack).toBe(screenShareTrack);
  expect(call.handle.screenShareContinuity).toBe(screenShareContinuity);
  expect(sentEvents().slice(-3)).toEqual(["unexpected_stop", "recovery_attempt", "recovery_result success"]);
});

test("a share of somebody who was put out is not being restored, but comes back with them", async () => {
  const call = await connectedCall();
  await share(call);
  call.room.become(ConnectionState.Disconnected);
  call.room.emit(RoomEvent.Disconnected, DisconnectReason.PARTICIPANT_REMOVED);
  await call.pass(500);
  expect(call.handle).toMatchObject({ isScreenSharing: true, screenShareRecovering: false });
  call.handle.retryConnection();
  await call.pass();
  await call.connect();
  await call.pass(500);
  expect(sharing(call)).toEqual(["active", 1, 1]);
});

test("a dropped publication is retried for six seconds, and then resumed by hand without a picker", async () => {
  const call = await connectedCall();
  await share(call);
  const { localParticipant } = call.room;
  localParticipant.publishFailures.push(...Array<Error>(4).fill(new Error("refused")));
  await localParticipant.unpublishTrack(call.handle.screenShareTrack as unknown as FakeTrack);
  await call.pass(5999);
  expect(sharing(call)).toEqual(["recovering_publication", 1, 0]);
  await call.pass(1);
  expect(sharing(call)).toEqual(["needs_user_action", 1, 0]);
  expect(call.handle.mediaError).toContain("Возобновить показ");

  call.devices.failNext("NotAllowedError");
  await share(call);
  expect([...sharing(call), call.handle.mediaError]).toEqual(["active", 1, 1, ""]);
});

test("a share that the browser's own control ended never comes back by itself", async () => {
  const call = await connectedCall();
  await share(call);
  const { screenShareContinuity } = call.handle;
  call.devices.live("video")[0]?.end();
  call.room.accept();
  await call.pass(10_000);
  expect([...sharing(call), call.handle.mediaError]).toEqual(["needs_user_action", 0, 0, ""]);
  expect(call.room.localParticipant.sentData).toHaveLength(1);
  await share(call);
  expect(sharing(call)).toEqual(["active", 1, 1]);
  expect(call.handle.screenShareContinuity).not.toBe(screenShareContinuity);
});

test.each([
  { available: true, failures: 0, ms: 500, result: "success", state: ["active", 1, 1] },
  { available: false, failures: 0, ms: 500, result: "source_unavailable", state: ["needs_user_action", 0, 0] },
  { available: true, failures: 6, ms: 6000, result: "retries_exhausted", state: ["needs_user_action", 0, 0] },
])("the desktop captures an ended source again: $result", async ({ available, failures, ms, result, state }) => {
  const call = await connectedCall({ prepareScreenShareRecovery: async () => ({ available }) });
  await share(call);
  call.devices.failNext(...Array<string>(failures).fill("NotReadableError"));
  call.devices.live("video")[0]?.end();
  await call.pass(ms - 1);
  expect(sharing(call)).toEqual(["recovering_capture", 0, 0]);
  await call.pass(501);
  expect(sharing(call)).toEqual(state);
  expect(sentEvents().at(-1)).toBe(`recovery_result ${result}`);
  expect(call.handle.mediaError.includes("больше недоступен")).toBe(!available);
});
