import { wavHeader } from "../../core/media/wavHeader.ts";

export type PcmChunk = Int16Array<ArrayBuffer>;

/** A microphone can overshoot; unclipped, such a sample would wrap around into a crack. */
export function toPcmChunk(samples: Float32Array): PcmChunk {
  return Int16Array.from(samples, (sample) => Math.round(Math.max(-1, Math.min(1, sample)) * 0x7fff));
}

/** One channel of 16-bit samples. */
export function wavFile(name: string, chunks: readonly PcmChunk[], sampleRate: number): File {
  const dataBytes = chunks.reduce((sum, chunk) => sum + chunk.byteLength, 0);
  return new File([wavHeader(dataBytes, sampleRate), ...chunks], name, { type: "audio/wav" });
}
