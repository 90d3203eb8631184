// The little of RTP that a forwarder on one machine needs.
import { type Codec, CODECS } from "./codecs.ts";

export interface MediaPacket {
  sequence: number;
  time: number;
  endsFrame: boolean;
  payload: Buffer;
  /** How loud its speech is, from 0 to 1. */
  level?: number;
}

export interface ReceivedPacket extends MediaPacket {
  ssrc: number;
  extensions: Map<number, Buffer>;
}

/** The header extension that says when a packet was sent. */
export const SENDING_TIME_EXTENSION = 1;

const HEADER_BYTES = 12;
/** The head of a list of extensions that is one word long, then that word. */
const EXTENSION_HEAD = 0xbede0001;
const EXTENSION_BYTES = 8;
const H264_BUNDLE = 24;
const H264_PARAMETERS = 7;

export function readPacket(bytes: Buffer): ReceivedPacket {
  const flags = bytes.readUInt8(0);
  const extensions = new Map<number, Buffer>();
  let at = HEADER_BYTES + 4 * (flags & 15);
  if (flags & 16) {
    const end = at + 4 + 4 * bytes.readUInt16BE(at + 2);
    for (at += 4; at < end && bytes[at];) {
      const head = bytes.readUInt8(at);
      const next = at + 2 + (head & 15);
      extensions.set(head >> 4, bytes.subarray(at + 1, next));
      at = next;
    }
    at = end;
  }
  const padding = flags & 32 ? bytes.readUInt8(bytes.length - 1) : 0;
  return {
    endsFrame: bytes.readUInt8(1) >= 128,
    sequence: bytes.readUInt16BE(2),
    time: bytes.readUInt32BE(4),
    ssrc: bytes.readUInt32BE(8),
    extensions,
    payload: bytes.subarray(at, bytes.length - padding),
  };
}

export function writePacket(codec: Codec, ssrc: number, { endsFrame, sequence, time, payload }: MediaPacket): Buffer {
  const bytes = Buffer.allocUnsafe(HEADER_BYTES + EXTENSION_BYTES + payload.length);
  bytes.writeUInt16BE(0x9000 | (endsFrame ? 128 : 0) | CODECS[codec].payloadType);
  bytes.writeUInt16BE(sequence, 2);
  bytes.writeUInt32BE(time, 4);
  bytes.writeUInt32BE(ssrc, 8);
  bytes.writeUInt32BE(EXTENSION_HEAD, HEADER_BYTES);
  bytes.writeUInt8((SENDING_TIME_EXTENSION << 4) | 2, HEADER_BYTES + 4);
  bytes.writeUIntBE(Math.round((performance.now() / 1000) * 2 ** 18) % 2 ** 24, HEADER_BYTES + 5, 3);
  bytes.set(payload, HEADER_BYTES + EXTENSION_BYTES);
  return bytes;
}

/** How many packets later one number of 16 bits is than another. */
export function stepsFrom(earlier: number, later: number): number {
  return ((later - earlier) << 16) >> 16;
}

/** Each simulcast layer numbers its VP8 pictures in its own way. Without the numbers a receiver follows any switch. */
export function withoutPictureNumbers(payload: Buffer): Buffer {
  const [first = 0, flags = 0, picture = 0] = payload;
  if (!(first & 128)) return payload;
  const extra = 1 + (flags & 128 ? 1 + (picture >> 7) : 0) + (flags & 64 ? 1 : 0) + (flags & 48 ? 1 : 0);
  payload[extra] = first & 127;
  return payload.subarray(extra);
}

/** Whether a receiver can begin with this payload. VP8 has to be without picture numbers. */
export function startsKeyFrame(codec: Codec, payload: Buffer): boolean {
  const [first = 0, second = 0, , fourth = 0] = payload;
  if (codec === "vp8") return (first & 23) === 16 && !(second & 1);
  if (codec === "h264") return (((first & 31) === H264_BUNDLE ? fourth : first) & 31) === H264_PARAMETERS;
  return payload.length > 0;
}
