import { clamp } from "../../../../shared/untrusted.ts";

const HEADER_BYTES = 44;
const SAMPLE_BYTES = 2;

export const RINGTONE_SAMPLE_RATE = 32_000;
export const RINGTONE_MAX_SECONDS = 30;
export const MAX_RINGTONE_WAV_BYTES = HEADER_BYTES + RINGTONE_SAMPLE_RATE * SAMPLE_BYTES * RINGTONE_MAX_SECONDS;

/** A custom ringtone has exactly one form: this header, then mono 16-bit samples, and nothing else. */
export function ringtoneWavHeader(sampleCount: number): Uint8Array {
  const header = new Uint8Array(HEADER_BYTES);
  const numbers = new DataView(header.buffer);
  const writeText = (offset: number, text: string) => header.set(new TextEncoder().encode(text), offset);
  const dataBytes = sampleCount * SAMPLE_BYTES;
  writeText(0, "RIFF");
  numbers.setUint32(4, HEADER_BYTES - 8 + dataBytes, true);
  writeText(8, "WAVEfmt ");
  numbers.setUint32(16, 16, true); // length of the format chunk
  numbers.setUint16(20, 1, true); // PCM
  numbers.setUint16(22, 1, true); // channels
  numbers.setUint32(24, RINGTONE_SAMPLE_RATE, true);
  numbers.setUint32(28, RINGTONE_SAMPLE_RATE * SAMPLE_BYTES, true);
  numbers.setUint16(32, SAMPLE_BYTES, true);
  numbers.setUint16(34, SAMPLE_BYTES * 8, true);
  writeText(36, "data");
  numbers.setUint32(40, dataBytes, true);
  return header;
}

export function encodeRingtoneWav(samples: Float32Array): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(HEADER_BYTES + samples.length * SAMPLE_BYTES);
  bytes.set(ringtoneWavHeader(samples.length));
  const data = new DataView(bytes.buffer, HEADER_BYTES);
  samples.forEach((sample, index) =>
    data.setInt16(index * SAMPLE_BYTES, Math.round(clamp(sample, -1, 1) * 32767), true),
  );
  return bytes;
}

export function isRingtoneWav(bytes: Uint8Array): boolean {
  const sampleCount = (bytes.length - HEADER_BYTES) / SAMPLE_BYTES;
  if (!Number.isInteger(sampleCount) || sampleCount < 1 || bytes.length > MAX_RINGTONE_WAV_BYTES) return false;
  return ringtoneWavHeader(sampleCount).every((byte, offset) => bytes[offset] === byte);
}

/** An object address of the checked ringtone, which the caller has to revoke. */
export async function decodeRingtoneBlob(blob: Blob, signal?: AbortSignal): Promise<string> {
  const bytes = new Uint8Array(await blob.arrayBuffer());
  if (signal?.aborted) throw new DOMException("Ringtone cancelled", "AbortError");
  if (!isRingtoneWav(bytes)) throw new Error("Не удалось открыть мелодию.");
  return URL.createObjectURL(blob);
}
