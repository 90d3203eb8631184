import { WAV_HEADER_BYTES, wavHeader } from "../../core/media/wavHeader.ts";

export type PcmChunk = Int16Array<ArrayBuffer>;

/** A microphone can overshoot; unclipped, such a sample would wrap around into a crack. */
export function toPcmChunk(samples: Float32Array): PcmChunk {
  return Int16Array.from(samples, (sample) => Math.round(Math.max(-1, Math.min(1, sample)) * 0x7fff));
}

/** One channel of 16-bit samples. */
export function wavFile(name: string, samples: Blob, sampleRate: number): File {
  return new File([wavHeader(samples.size, sampleRate), samples], name, { type: "audio/wav" });
}

export async function wavDurationMs(file: File): Promise<number> {
  const header = new DataView(await file.slice(0, WAV_HEADER_BYTES).arrayBuffer());
  const bytesPerSecond = header.getUint32(28, true);
  return Math.round(((file.size - WAV_HEADER_BYTES) * 1000) / bytesPerSecond);
}
