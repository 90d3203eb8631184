/*
 * Runs the camera through whole scripted calls with fake devices, tracks and a fake room, and
 * checks that what the screen says, what is captured and what is published agree. Most tests
 * connect a call, change the user's wish, the record, the room or the device, let pending work
 * pass, and then compare all three. The effects group adds a background model whose loading the
 * test itself finishes or fails.
 */
import { ConnectionState, Track } from "livekit-client";
import { beforeEach, describe, expect, test, vi } from "vitest";
import type { VideoEffect } from "../../../records/session.ts";
import { createBackgroundProcessor } from "../effects/backgroundProcessor.ts";
import { releaseAllCallRooms } from "../room/callRoomRegistry.ts";
import { FakeTrack } from "../testing/fakeTracks.ts";
import { CONFERENCE, ME, type ScriptedCall, scriptedCall } from "../testing/scriptedCall.ts";

vi.mock("../effects/backgroundProcessor.ts", () => ({ createBackgroundProcessor: vi.fn<() => unknown>() }));

const OFF = { cameraMuted: true, videoEnabled: false };
/**
 * The two flags are set as opposites because the camera counts as on by record only when video is
 * enabled and the camera is not muted.
 */
const recordSays = (on: boolean) => ({ call: { endpoints: [{ ...ME, video_enabled: on, camera_muted: !on }] } });
const publication = ({ room }: ScriptedCall) => room.localParticipant.getTrackPublication(Track.Source.Camera);

async function connectedCall(start?: Parameters<typeof scriptedCall>[0]) {
  const call = await scriptedCall(start);
  await call.connect();
  return call;
}

/**
 * The passes before and after the import let the press take effect first, and then whatever waited
 * for a lazily loaded module.
 */
async function turn(call: ScriptedCall, enabled: boolean) {
  call.handle.setVideoEnabled(enabled);
  await call.pass();
  await vi.dynamicImportSettled();
  await call.pass();
}

/** What the screen says, what is captured and what is sent. */
function expectCamera(call: ScriptedCall, on: boolean) {
  expect(call.handle).toMatchObject({ selfVideoEnabled: on, pendingVideoEnabled: null });
  expect(call.devices.live("video")).toHaveLength(on ? 1 : 0);
  expect(call.room.localParticipant.videoTrackPublications.size).toBe(on ? 1 : 0);
}

test("a direct call opens the camera that its record names, and an old record cannot undo the user's choice", async () => {
  const call = await scriptedCall(recordSays(true));
  // The record already asks for video, but nothing is captured until the room is connected.
  expect(call.devices.live("video")).toEqual([]);
  await call.connect();
  expectCamera(call, true);

  call.handle.setVideoEnabled(false);
  // Checked without a pass in between: turning off stops the capture within the call itself.
  expect(call.devices.live("video")).toEqual([]);
  expect(call.reports.at(-1)).toEqual(OFF);
  // After the user has turned the camera off, no change of the record turns it on again, so both
  // updates are ignored.
  await call.update(recordSays(false));
  await call.update(recordSays(true));
  expectCamera(call, false);

  await turn(call, true);
  // The choice "on" is still unconfirmed, so this "off" is taken for an older record and the
  // camera stays.
  await call.update(recordSays(false));
  expectCamera(call, true);
  // This record confirms the choice. From then on the record is followed again, and the next "off"
  // closes the camera.
  await call.update(recordSays(true));
  await call.update(recordSays(false));
  expectCamera(call, false);
});

test("in a conference the camera waits to be asked for, and then returns with every new room", async () => {
  const call = await connectedCall({ call: { ...CONFERENCE, ...recordSays(true).call } });
  expectCamera(call, false);
  // The resume request stands for asking: it sets the wish that the record alone cannot set in a
  // conference.
  await call.update({ resumeMedia: { key: "reload", microphoneMuted: true, videoEnabled: true } });
  expectCamera(call, true);

  // Losing the room stops the capture but keeps the wish. The resume key is used up by now, so it
  // is the wish that brings the camera back.
  call.room.drop();
  await call.pass(400);
  expect(call.devices.live("video")).toEqual([]);
  await call.connect();
  expectCamera(call, true);
});

// Only a size that the camera cannot meet leads to smaller requests: one such error ends at 720,
// three end at 540. A busy or forbidden camera is not asked again, so its last request stays at
// 1080. An empty text marks the row that succeeds.
test.each([
  { errors: ["OverconstrainedError"], height: 720, text: "" },
  { errors: Array<string>(3).fill("OverconstrainedError"), height: 540, text: "OverconstrainedError" },
  { errors: ["NotReadableError"], height: 1080, text: "занята другим приложением" },
  { errors: ["NotAllowedError"], height: 1080, text: "Нет доступа к камере" },
])("after $errors the last try is at $height", async ({ errors, height, text }) => {
  const call = await connectedCall();
  call.devices.failNext(...errors);
  await turn(call, true);
  expect(call.devices.requests.at(-1)).toMatchObject({ video: { height } });
  expect(call.handle.mediaError).toContain(text);
  expectCamera(call, !text);
  expect(call.reports.at(-1)).toMatchObject({ videoEnabled: !text });
});

test("a conference whose media connection fails goes on without the camera", async () => {
  const call = await connectedCall({ call: CONFERENCE });
  // Capture works here and only the publication fails, so the open camera has to be closed again
  // too.
  call.room.localParticipant.publishFailures.push(new Error("could not establish pc connection"));
  await turn(call, true);
  expect(call.handle.mediaError).toContain("Вошли в конференцию без видео");
  expectCamera(call, false);
});

// Each of these ends the wish while the device request is still open, so a track that arrives
// afterwards must be stopped and not published.
test.each<[string, (call: ScriptedCall) => unknown]>([
  ["turning it off", (call) => call.handle.setVideoEnabled(false)],
  ["the end of the call", (call) => call.update({ call: { status: "ended" } })],
  ["signing out", () => releaseAllCallRooms()],
])("a prompt that is answered after %s leaves nothing open", async (_, end) => {
  const call = await connectedCall();
  // Holds the next device request open, like a permission prompt, until the returned function is
  // called.
  const allow = call.devices.holdNext();
  await turn(call, true);
  await call.update(recordSays(true));
  expect(call.handle.pendingVideoEnabled).toBe(true);
  await end(call);
  allow();
  await call.pass();
  expectCamera(call, false);
  // Giving up a pending request is no failure, so the user is told nothing.
  expect(call.handle.mediaError).toBe("");
});

test("of quick presses during a slow publication the last one wins", async () => {
  const call = await connectedCall();
  const { localParticipant } = call.room;
  // Bound before the spy replaces the method, so that the slow version can still call the real
  // one.
  const publish = localParticipant.publishTrack.bind(localParticipant);
  vi.spyOn(localParticipant, "publishTrack").mockImplementation(async (...values) => {
    await new Promise((resolve) => setTimeout(resolve, 100));
    return publish(...values);
  });
  // Both outcomes are tried on the same call, so the second round starts from whatever the first
  // left behind.
  for (const last of [false, true]) {
    for (const enabled of [true, false, true, last]) await turn(call, enabled);
    await call.pass(500);
    expectCamera(call, last);
  }
});

test("a camera that the loss of the connection has overtaken comes on with the room", async () => {
  const call = await connectedCall();
  const { localParticipant } = call.room;
  // Fails once only, with the room already reconnecting at that moment. The next publication goes
  // to the original method.
  vi.spyOn(localParticipant, "publishTrack").mockImplementationOnce(async () => {
    call.room.become(ConnectionState.Reconnecting);
    throw new Error("timed out waiting for engine restart");
  });
  await turn(call, true);
  await call.pass(5000);
  // A failure while the room is not connected keeps the wish and shows no error, so the camera
  // still counts as about to open.
  expect(call.handle).toMatchObject({ pendingVideoEnabled: true, mediaError: "" });
  call.room.become(ConnectionState.Connected);
  await call.pass(500);
  expectCamera(call, true);
});

test("the camera stays through the library's own reconnect, and closes when the server drops it", async () => {
  const call = await connectedCall(recordSays(true));
  const { localParticipant } = call.room;
  const track = call.handle.localVideoTrack as unknown as FakeTrack;
  call.room.become(ConnectionState.Reconnecting);
  // With false the track is taken out but its capture goes on, as when the library republishes by
  // itself. The missing publication is tolerated because the room is not connected.
  await localParticipant.unpublishTrack(track, false);
  await call.pass(1000);
  await localParticipant.publishTrack(track);
  call.room.become(ConnectionState.Connected);
  await call.pass();
  expect(call.handle.localVideoTrack).toBe(track);

  // The same removal in a connected room counts as a lost camera, which turns the wish off and
  // reports it.
  await localParticipant.unpublishTrack(track, false);
  await call.pass();
  expectCamera(call, false);
  expect(call.reports.at(-1)).toEqual(OFF);
});

test("an unplugged camera is replaced by another, but not again and again", async () => {
  const call = await connectedCall(recordSays(true));
  // The first end opens a camera anew. The second comes within the ten seconds in which a further
  // reopening is refused, so the camera stays off.
  for (const survives of [true, false]) {
    call.devices.live("video")[0]?.end();
    await call.pass();
    expectCamera(call, survives);
  }
  expect(call.handle.mediaError).toContain("перестало передаваться");
});

describe("effects", () => {
  const effect = (mode: VideoEffect["mode"], videoBackgroundImageUrl = "forest.png") => ({
    videoEffect: { mode, blur_radius: 10, selected_background_id: "forest" },
    videoBackgroundImageUrl,
    videoEffectSupported: true,
  });
  const switchTo = vi.fn<(options: unknown) => Promise<void>>();
  // Stands for the loading of the model: a test resolves it when loading is done, or rejects it
  // when loading fails.
  let model: PromiseWithResolvers<void>;

  beforeEach(() => {
    model = Promise.withResolvers();
    switchTo.mockReset().mockResolvedValue();
    vi.mocked(createBackgroundProcessor).mockReturnValue({ switchTo } as never);
  });

  async function cameraWith(start: ReturnType<typeof effect>) {
    const call = await connectedCall(start);
    const { setProcessor } = FakeTrack.prototype;
    // A plain function and not an arrow, because it needs the track it is called on to pass it to
    // the original method.
    vi.spyOn(FakeTrack.prototype, "setProcessor").mockImplementation(async function (this: FakeTrack, processor) {
      await model.promise;
      await setProcessor.call(this, processor);
    });
    await turn(call, true);
    return call;
  }

  test("an effect chosen during the call stops the plain picture at once, and later ones only switch", async () => {
    // A virtual background without an image gives no effect, so the camera starts with a plain
    // picture and no processor.
    const call = await cameraWith(effect("virtual_background", ""));
    const plain = publication(call)?.track;
    expect(plain?.getProcessor()).toBeUndefined();

    await call.update(effect("blur"));
    await vi.dynamicImportSettled();
    // Going from no effect to one closes the running camera and opens another, so nothing is sent
    // while the model loads.
    expect(plain?.mediaStreamTrack.readyState).toBe("ended");
    expect(publication(call)).toBeUndefined();
    expect(call.handle.pendingVideoEnabled).toBe(true);
    model.resolve();
    await call.pass();
    const processed = publication(call);
    expect(processed?.track?.getProcessor()).toBeDefined();

    const forest = (token: string) => `forest.png?access_token=${token}`;
    await call.update(effect("virtual_background", forest("first")));
    // Only the access token differs, which does not count as another image: the last switch is
    // still the one with the first token.
    await call.update(effect("virtual_background", forest("renewed")));
    expect(switchTo).toHaveBeenLastCalledWith({ mode: "virtual-background", imagePath: forest("first") });
    // When the image cannot be loaded, the effect falls back to blur, so the plain room is not
    // shown, and the publication stays the same.
    switchTo.mockRejectedValueOnce(new Event("error"));
    await call.update(effect("virtual_background", "gone.png"));
    expect(switchTo).toHaveBeenLastCalledWith({ mode: "background-blur" });
    expect(call.handle.mediaError).toContain("фон не загрузился");
    expect(publication(call)).toBe(processed);

    // Removing the effect again replaces the camera, this time with one that has no processor.
    await call.update(effect("none"));
    expectCamera(call, true);
    expect(publication(call)?.track?.getProcessor()).toBeUndefined();
  });

  test.each(["does not load", "stalls"])("a model that %s closes the camera", async (fault) => {
    const call = await cameraWith(effect("blur"));
    if (fault === "does not load") model.reject(new Error("Failed to fetch"));
    else model.resolve();
    await call.pass();
    // The first argument given to the processor's factory is the callback that tells of a stalled
    // picture; here it is called after the model has loaded.
    if (fault === "stalls") vi.mocked(createBackgroundProcessor).mock.lastCall?.[0]();
    await call.pass();
    expectCamera(call, false);
    expect(call.handle.mediaError).toContain("Не удалось применить видеоэффект");
    expect(call.reports.at(-1)).toEqual(OFF);
  });

  test("turning the camera off does not wait for the model", async () => {
    const call = await cameraWith(effect("blur"));
    // The device is already open while the model loads, so turning off has a capture to stop
    // although nothing is published yet.
    expect(call.devices.live("video")).toHaveLength(1);
    await turn(call, false);
    expectCamera(call, false);
    // A model that finishes late must not publish the camera that was turned off meanwhile.
    model.resolve();
    await call.pass();
    expectCamera(call, false);
  });
});
