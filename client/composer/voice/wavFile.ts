const HEADER_BYTES = 44;
const BYTES_PER_SAMPLE = 2;
const PCM = 1;

export type PcmChunk = Int16Array<ArrayBuffer>;

/** A microphone can overshoot; unclipped, such a sample would wrap around into a crack. */
export function toPcmChunk(samples: Float32Array): PcmChunk {
  return Int16Array.from(samples, (sample) => Math.round(Math.max(-1, Math.min(1, sample)) * 0x7fff));
}

/** One channel of 16-bit samples. */
export function wavFile(name: string, chunks: readonly PcmChunk[], sampleRate: number): File {
  const dataBytes = chunks.reduce((sum, chunk) => sum + chunk.byteLength, 0);
  const header = new DataView(new ArrayBuffer(HEADER_BYTES));
  const write = (at: number, text: string) => new Uint8Array(header.buffer).set(new TextEncoder().encode(text), at);
  write(0, "RIFF");
  header.setUint32(4, HEADER_BYTES - 8 + dataBytes, true);
  write(8, "WAVEfmt ");
  header.setUint32(16, 16, true);
  header.setUint16(20, PCM, true);
  header.setUint16(22, 1, true);
  header.setUint32(24, sampleRate, true);
  header.setUint32(28, sampleRate * BYTES_PER_SAMPLE, true);
  header.setUint16(32, BYTES_PER_SAMPLE, true);
  header.setUint16(34, BYTES_PER_SAMPLE * 8, true);
  write(36, "data");
  header.setUint32(40, dataBytes, true);
  return new File([header, ...chunks], name, { type: "audio/wav" });
}
