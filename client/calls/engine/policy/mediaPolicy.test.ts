import { Track, VideoQuality } from "livekit-client";
import { expect, test, vi } from "vitest";
import { BARE_POLICY } from "../testing/diagnosticsSamples.ts";
import { FakeCapture, fakeStream, FakeTrack } from "../testing/fakeTracks.ts";
import { CONFERENCE, endpointOf, ME, scriptedCall } from "../testing/scriptedCall.ts";
import { ScriptedRoom } from "../testing/ScriptedRoom.ts";
import { createMediaPolicyApplier } from "./mediaPolicyApplier.ts";
import type { MediaPolicyLevel } from "./mediaPolicyRules.ts";
import { setMediaPolicy } from "./roomPolicy.ts";

const { Camera, Microphone, ScreenShare } = Track.Source;
const OPENED_WITH = { deviceId: "front", width: { ideal: 1920 }, frameRate: 12 };

async function governed(...tracks: FakeTrack[]) {
  const room = new ScriptedRoom();
  const applier = createMediaPolicyApplier(room.asRoom, () => {});
  for (const track of tracks) await room.localParticipant.publishTrack(track);
  let at = 0;
  async function run(mode: "observe" | "enforce", seconds = 2, loss_percent = 0) {
    for (const end = at + seconds * 1000; at < end; at += 2000) {
      const sound = { media: "audio", transport: "udp", stream_count: 1, packets_delta: 100, loss_percent } as const;
      applier.update({ config: { ...BARE_POLICY, mode }, samples: [{ direction: "send", ...sound }], at });
      await new Promise(setImmediate);
    }
  }
  return { room, applier, run };
}

test("enforcing caps and pauses video but never the voice, and leaving it undoes everything", async () => {
  const [camera, screen, voice] = [new FakeTrack(Camera), new FakeTrack(ScreenShare), new FakeTrack(Microphone)];
  camera.mediaStreamTrack.constraints = OPENED_WITH;
  const { room, run } = await governed(screen, camera, voice);
  screen.mediaStreamTrack.applyConstraints = () => Promise.reject(new DOMException("", "OverconstrainedError"));
  const theirs = room.enter("anna:laptop").publish(Camera);
  const paused = () => [camera, screen, voice].map(({ isUpstreamPaused }) => isUpstreamPaused);

  await run("observe", 10, 50);
  expect([camera.mediaStreamTrack.constraints, paused(), theirs.videoRequest]).toEqual([
    OPENED_WITH,
    [false, false, false],
    {},
  ]);
  await run("enforce");
  expect(camera.mediaStreamTrack.constraints).toMatchObject({
    deviceId: "front",
    width: { max: 640 },
    frameRate: { max: 12 },
  });
  expect(theirs.videoRequest).toEqual({ width: 640, height: 360, fps: 15 });
  await run("enforce", 6, 50);
  expect(paused()).toEqual([true, true, false]);

  await camera.mute();
  await run("observe");
  expect(paused()).toEqual([true, false, false]);
  await camera.unmute();
  await new Promise(setImmediate);
  expect([camera.isUpstreamPaused, camera.mediaStreamTrack.constraints]).toEqual([false, OPENED_WITH]);
  expect(theirs.videoRequest).toEqual({ quality: VideoQuality.HIGH, fps: 0 });
});

test("a camera with an effect is capped at its source", async () => {
  const camera = new FakeTrack(Camera);
  const source = new FakeCapture("video");
  vi.spyOn(camera, "mediaStream", "get").mockReturnValue(fakeStream(source));
  await (await governed(camera)).run("enforce");
  expect([source.constraints.width, camera.mediaStreamTrack.constraints]).toEqual([{ ideal: 640, max: 640 }, {}]);
});

test("a screen that was capped and paused in a lost room gets everything back in the next", async () => {
  const screen = new FakeTrack(ScreenShare);
  const lost = await governed(screen);
  await lost.run("enforce", 6, 50);
  lost.applier.finish();
  expect([screen.isUpstreamPaused, screen.mediaStreamTrack.constraints.frameRate]).toEqual([
    true,
    { ideal: 5, max: 5 },
  ]);
  await (await governed(screen)).run("enforce", 18);
  expect([screen.isUpstreamPaused, screen.mediaStreamTrack.constraints]).toEqual([false, {}]);
});

test("a call receives only as many of the wanted cameras as its downlink allows, and says so", async () => {
  const people = [..."abcdefghijk"].map((name) => endpointOf(name));
  const identities = people.map(({ livekit_identity }) => livekit_identity ?? "");
  const call = await scriptedCall({
    call: { ...CONFERENCE, endpoints: [ME, ...people] },
    visibleVideoIdentities: identities,
  });
  await call.connect();
  const members = identities.map((identity) => call.room.enter(identity));
  const cameras = members.map((member) => member.publish(Camera));
  async function receivedAt(downlink: MediaPolicyLevel) {
    setMediaPolicy(call.room.asRoom, { mode: "enforce", uplink: "normal", downlink });
    await call.pass();
    return people.flatMap(({ user_id }, index) => (cameras[index]?.isSubscribed ? user_id : [])).join("");
  }
  if (cameras[0]) members[0]?.setMuted(cameras[0], true);

  expect([await receivedAt("normal"), call.handle.qualityNotice]).toEqual(["bcdefghij", ""]);
  const [screen, voice] = [ScreenShare, Microphone].map((source) => members[0]?.publish(source));
  expect([await receivedAt("normal"), await receivedAt("reduced"), await receivedAt("minimal")]).toEqual([
    "bcde",
    "bc",
    "b",
  ]);
  expect([await receivedAt("audio_only"), screen?.isSubscribed, voice?.isSubscribed]).toEqual(["", false, true]);
  expect(call.handle.qualityNotice).toContain("Слабая сеть");
  expect(call.handle.participantMedia[identities[0] ?? ""]).toMatchObject({ screenTrack: null, screenPublished: true });
});
