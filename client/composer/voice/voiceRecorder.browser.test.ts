import { afterEach, expect, test, vi } from "vitest";
import { startVoiceRecorder } from "./voiceRecorder.ts";
import { toPcmChunk, wavFile } from "./wavFile.ts";

afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test("a player reads back what was recorded, with overshoots clipped", async () => {
  const chunks = [Float32Array.of(0, 0.5), Float32Array.of(1.5, -2)].map(toPcmChunk);
  const bytes = await wavFile("voice.wav", chunks, 48_000).arrayBuffer();
  const sound = await new OfflineAudioContext(1, 1, 48_000).decodeAudioData(bytes);
  expect([...sound.getChannelData(0)]).toEqual([0, 0.5, 1, -1].map((sample) => expect.closeTo(sample)));
});

test("a microphone that is granted after the recording was given up goes back at once", async () => {
  const { stream } = new AudioContext().createMediaStreamDestination();
  const permission = Promise.withResolvers<MediaStream>();
  vi.spyOn(navigator.mediaDevices, "getUserMedia").mockReturnValue(permission.promise);
  const wanted = new AbortController();
  const starting = startVoiceRecorder(wanted.signal);
  wanted.abort();
  permission.resolve(stream);
  await expect(starting).rejects.toThrow(/abort/);
  expect(stream.active).toBe(false);
});

test.each([
  ["a browser", undefined, "настройках сайта"],
  ["the desktop", {}, "настройках системы"],
])("in %s, a refused microphone is allowed where the advice says", async (_, bridge, place) => {
  vi.stubGlobal("velmoDesktop", bridge);
  vi.spyOn(navigator.mediaDevices, "getUserMedia").mockRejectedValue(new DOMException("", "NotAllowedError"));
  await expect(startVoiceRecorder(new AbortController().signal)).rejects.toThrow(place);
});
