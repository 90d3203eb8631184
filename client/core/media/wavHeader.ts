export const WAV_HEADER_BYTES = 44;
export const WAV_SAMPLE_BYTES = 2;

const PCM = 1;
const CHANNELS = 1;

/** What stands before the samples of a sound with one channel of 16 bits. */
export function wavHeader(dataBytes: number, sampleRate: number): Uint8Array<ArrayBuffer> {
  const header = new Uint8Array(WAV_HEADER_BYTES);
  const numbers = new DataView(header.buffer);
  const writeText = (offset: number, text: string) => header.set(new TextEncoder().encode(text), offset);
  writeText(0, "RIFF");
  numbers.setUint32(4, WAV_HEADER_BYTES - 8 + dataBytes, true);
  writeText(8, "WAVEfmt ");
  numbers.setUint32(16, 16, true); // length of the format chunk
  numbers.setUint16(20, PCM, true);
  numbers.setUint16(22, CHANNELS, true);
  numbers.setUint32(24, sampleRate, true);
  numbers.setUint32(28, sampleRate * WAV_SAMPLE_BYTES, true);
  numbers.setUint16(32, WAV_SAMPLE_BYTES, true);
  numbers.setUint16(34, WAV_SAMPLE_BYTES * 8, true);
  writeText(36, "data");
  numbers.setUint32(40, dataBytes, true);
  return header;
}
