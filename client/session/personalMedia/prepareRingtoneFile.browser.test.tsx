import { expect, test } from "vitest";
import { prepareRingtoneFile } from "./prepareRingtoneFile.ts";
import { encodeRingtoneWav, isRingtoneWav } from "./ringtoneWav.ts";

/** A WAV of another form than ours: 48 kHz, with the left channel at half strength and the right one silent. */
function stereoWav(seconds: number): Uint8Array<ArrayBuffer> {
  const bytes = encodeRingtoneWav(new Float32Array(seconds * 48_000 * 2).map((_, index) => (index % 2 ? 0 : 0.5)));
  const header = new DataView(bytes.buffer);
  header.setUint16(22, 2, true);
  header.setUint32(24, 48_000, true);
  header.setUint32(28, 48_000 * 4, true);
  header.setUint16(32, 4, true);
  return bytes;
}

test("a stereo sound becomes one channel of the same length", async () => {
  const prepared = await prepareRingtoneFile(new File([stereoWav(1)], "Звонок.WAV"));
  const content = await prepared.arrayBuffer();
  expect(isRingtoneWav(new Uint8Array(content))).toBe(true);
  const samples = new Int16Array(content, 44);
  expect(samples).toHaveLength(32_000);
  expect((samples[16_000] ?? 0) / 32767).toBeCloseTo(0.25);
});

test("samples beyond the range are clamped instead of wrapping round", () => {
  const { buffer } = encodeRingtoneWav(Float32Array.of(-1, 1, -3, 1.5));
  expect([...new Int16Array(buffer, 44)]).toEqual([-32767, 32767, -32767, 32767]);
});

test.for<[string, () => BlobPart, string]>([
  ["sound.ogg", () => stereoWav(1), "Выберите MP3 или WAV до 5 МиБ"],
  ["large.wav", () => new Uint8Array(5 * 1024 * 1024 + 1), "Выберите MP3 или WAV до 5 МиБ"],
  ["picture.mp3", () => "\x89PNG", "Не удалось открыть аудиофайл"],
  ["broken.mp3", () => "ID3 and nothing", "Не удалось открыть аудиофайл"],
  ["long.wav", () => encodeRingtoneWav(new Float32Array(31 * 32_000)), "не длиннее 30 секунд"],
])("%s is refused", async ([name, content, reason]) => {
  await expect(prepareRingtoneFile(new File([content()], name))).rejects.toThrow(reason);
});
