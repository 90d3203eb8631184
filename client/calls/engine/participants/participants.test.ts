import { RoomEvent, Track } from "livekit-client";
import { expect, test } from "vitest";
import type { Call } from "../../../records/call.ts";
import { FakeCapture } from "../testing/fakeTracks.ts";
import { CONFERENCE, endpointOf, ME, scriptedCall } from "../testing/scriptedCall.ts";

const { Camera, Microphone, ScreenShare, ScreenShareAudio } = Track.Source;
const ANNA = "anna:laptop";

async function callWithAnna(fields?: Partial<Call>) {
  const call = await scriptedCall({ call: { endpoints: [ME, endpointOf("anna")], ...fields } });
  await call.connect();
  return { call, anna: call.room.enter(ANNA), media: () => call.handle.participantMedia[ANNA] };
}

test("a conference receives all sound and screens, but a camera only while its tile is seen", async () => {
  const { call, anna, media } = await callWithAnna(CONFERENCE);
  for (const source of [Microphone, Camera]) anna.publish(source);
  await call.pass();
  expect(media()).toMatchObject({
    connectionState: "connected",
    hasAudio: true,
    cameraPublished: true,
    hasVideo: false,
  });

  await call.update({ visibleVideoIdentities: [ANNA] });
  expect(media()).toMatchObject({ hasVideo: true, note: "В звонке · видео" });

  await call.update({ videoSubscriptionsEnabled: false });
  anna.publish(ScreenShare);
  await call.pass();
  expect(media()).toMatchObject({ videoTrack: null, hasAudio: true, note: "Показывает экран" });
  expect(call.handle.screenShareParticipant?.user_id).toBe("anna");
  expect(call.handle.screenShareTrack).toBe(media()?.screenTrack);
});

test("a call in which nothing happens redraws nothing, and a track that came unannounced is still found", async () => {
  const { call, anna, media } = await callWithAnna();
  await call.pass();
  const { handle } = call;
  await call.update({ call: { endpoints: [{ ...ME }, endpointOf("anna")] }, visibleVideoIdentities: [] });
  await call.pass(10_000);
  expect(call.handle).toBe(handle);

  call.room.removeAllListeners(RoomEvent.TrackPublished).removeAllListeners(RoomEvent.TrackSubscribed);
  anna.publish(Microphone);
  await call.pass(2000);
  expect(media()?.hasAudio).toBe(true);
});

test("the sound of a screen is played but is not the voice; without a voice the server's record counts", async () => {
  const muted = endpointOf("anna", { microphone_muted: true });
  const { call, anna, media } = await callWithAnna({ endpoints: [ME, muted] });
  anna.publish(ScreenShareAudio);
  await call.pass();
  expect(media()).toMatchObject({ audioMuted: true, hasAudio: false, audioTracks: [expect.anything()] });

  const voice = anna.publish(Microphone);
  await call.pass();
  expect([media()?.audioMuted, media()?.audioTracks.length]).toEqual([false, 2]);
  anna.setMuted(voice, true);
  await call.pass();
  expect(media()?.audioMuted).toBe(true);
});

test("a voice that ends is dropped at once, and new media in the same track gets a new key", async () => {
  const { call, anna, media } = await callWithAnna();
  const { track } = anna.publish(Microphone);
  if (!track) throw new Error("Not subscribed");
  await call.pass();
  const firstKeys = media()?.audioAttachmentKeys;
  track.emit("ended");
  await call.pass();
  expect(media()?.audioTracks).toEqual([]);

  track.mediaStreamTrack = Object.assign(new FakeCapture("audio"), { id: track.mediaStreamTrack.id });
  await call.pass(2000);
  expect(media()?.audioAttachmentKeys).toHaveLength(1);
  expect(media()?.audioAttachmentKeys).not.toEqual(firstKeys);
});

test("somebody is heard before the server lists them, and forgotten once both room and list have lost them", async () => {
  const { call, anna, media } = await callWithAnna({ endpoints: [ME] });
  for (const source of [Microphone, ScreenShare]) anna.publish(source);
  await call.pass();
  expect([media()?.hasAudio, call.handle.screenShareParticipant]).toEqual([true, null]);
  expect(call.handle.connectedParticipantIds).toEqual(["me:laptop", ANNA]);

  await call.update({ call: { endpoints: [ME, endpointOf("anna")] } });
  call.room.exit(anna);
  await call.pass(2000);
  expect(media()).toMatchObject({ connectionState: "ended", note: "Покинул(а) звонок", audioTracks: [] });
  expect(call.handle.connectedParticipantIds).toEqual(["me:laptop"]);

  await call.update({ call: { endpoints: [ME, endpointOf("anna", { state: "left" })] } });
  await call.pass(5000);
  expect(media()).toBeUndefined();
});

test("whoever was cut off in mid-sentence does not look as if they spoke on, nor when they are back", async () => {
  const { call, anna } = await callWithAnna();
  call.room.emit(RoomEvent.ActiveSpeakersChanged, [anna]);
  await call.pass();
  expect(call.handle.activeSpeakerIdentities).toEqual([ANNA]);
  call.room.exit(anna);
  await call.pass();
  expect(call.handle.activeSpeakerIdentities).toEqual([]);
  call.room.emit(RoomEvent.ActiveSpeakersChanged, [anna]);
  call.room.enter(ANNA);
  await call.pass();
  expect(call.handle.activeSpeakerIdentities).toEqual([]);
});

test("the end of the call stays on every tile, whatever the last snapshot lists", async () => {
  const { call, anna, media } = await callWithAnna();
  anna.publish(Microphone);
  await call.update({ call: { status: "ended" } });
  await call.update({ call: { endpoints: [] } });
  await call.pass(5000);
  expect(media()).toMatchObject({ connectionState: "ended", note: "Звонок завершён", hasAudio: false });
});

test("a meeting room takes part like a device, while it is in the conference", async () => {
  const room = { session_id: "1", name: "Байкал", generation: 1, revision: 1, error_code: "no_camera" };
  const room_participants: Call["room_participants"] = [
    { ...room, room_id: "1", livekit_identity: "velmo-room:1", state: "reconnecting" },
    { ...room, room_id: "2", livekit_identity: "velmo-room:2", state: "joined" },
    { ...room, room_id: "3", livekit_identity: "velmo-room:3", state: "invited" },
  ];
  const call = await scriptedCall({ call: { ...CONFERENCE, room_participants } });
  const notes = () => Object.values(call.handle.participantMedia).map(({ note }) => note);
  const shown = ["Переговорная · восстанавливаем соединение", "Переговорная · проверьте оборудование"];
  expect(notes()).toEqual(shown);
  await call.connect();
  call.room.exit(call.room.enter("velmo-room:1"));
  await call.pass(2000);
  expect(notes()).toEqual(shown);
});
