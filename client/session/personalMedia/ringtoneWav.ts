import { clamp } from "../../../shared/untrusted.ts";
import { WAV_HEADER_BYTES, WAV_SAMPLE_BYTES, wavHeader } from "../../core/media/wavHeader.ts";

export const RINGTONE_SAMPLE_RATE = 32_000;
export const RINGTONE_MAX_SECONDS = 30;
export const MAX_RINGTONE_WAV_BYTES = WAV_HEADER_BYTES + RINGTONE_SAMPLE_RATE * WAV_SAMPLE_BYTES * RINGTONE_MAX_SECONDS;

export function encodeRingtoneWav(samples: Float32Array): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(WAV_HEADER_BYTES + samples.length * WAV_SAMPLE_BYTES);
  bytes.set(ringtoneHeader(samples.length));
  const data = new DataView(bytes.buffer, WAV_HEADER_BYTES);
  samples.forEach((sample, index) =>
    data.setInt16(index * WAV_SAMPLE_BYTES, Math.round(clamp(sample, -1, 1) * 32767), true),
  );
  return bytes;
}

/** A custom ringtone has exactly one form: this header, then the samples, and nothing else. */
export function isRingtoneWav(bytes: Uint8Array): boolean {
  const sampleCount = (bytes.length - WAV_HEADER_BYTES) / WAV_SAMPLE_BYTES;
  if (!Number.isInteger(sampleCount) || sampleCount < 1 || bytes.length > MAX_RINGTONE_WAV_BYTES) return false;
  return ringtoneHeader(sampleCount).every((byte, offset) => bytes[offset] === byte);
}

/** An object address of the checked ringtone, which the caller has to revoke. */
export async function decodeRingtoneBlob(blob: Blob, signal?: AbortSignal): Promise<string> {
  const bytes = new Uint8Array(await blob.arrayBuffer());
  if (signal?.aborted) throw new DOMException("Ringtone cancelled", "AbortError");
  if (!isRingtoneWav(bytes)) throw new Error("Не удалось открыть мелодию.");
  return URL.createObjectURL(blob);
}

function ringtoneHeader(sampleCount: number): Uint8Array {
  return wavHeader(sampleCount * WAV_SAMPLE_BYTES, RINGTONE_SAMPLE_RATE);
}
