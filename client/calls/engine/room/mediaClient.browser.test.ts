import { SubscribedCodec, VideoQuality } from "@livekit/protocol";
import { Track } from "livekit-client";
import { expect, onTestFinished, test, vi } from "vitest";
import { mediaClient } from "./mediaClient.ts";

test("the layers follow the viewers, also when the sender is just being changed", async () => {
  const canvas = document.createElement("canvas");
  canvas.getContext("2d");
  const [capture] = canvas.captureStream().getVideoTracks();
  if (!capture) throw new Error("No capture");
  const connection = new RTCPeerConnection();
  const { sender } = connection.addTransceiver(capture, { sendEncodings: [{ rid: "q" }, { rid: "h" }] });
  const track = mediaClient.wrapVideoTrack(capture, Track.Source.Camera);
  onTestFinished(() => {
    track.stop();
    connection.close();
  });
  track.sender = sender;
  await track.setDegradationPreference("balanced");
  track.startMonitor(mediaClient.createRoom().engine.client);

  vi.spyOn(sender, "setParameters").mockRejectedValueOnce(new DOMException("", "InvalidStateError"));
  const qualities = [
    { quality: VideoQuality.LOW, enabled: true },
    { quality: VideoQuality.MEDIUM, enabled: false },
  ];
  await track.setPublishingCodecs([new SubscribedCodec({ codec: "vp8", qualities })]);
  expect(sender.getParameters().encodings.map(({ active }) => active)).toEqual([true, false]);
});
