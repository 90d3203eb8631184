// The little of RTCP that a forwarder on one machine needs.

type ControlPart = { kind: "sender-report"; ssrc: number; stamp: number } | { kind: "key-frame-request"; ssrc: number };

interface Reception {
  ssrc: number;
  /** The time stamp of the sender report that is being answered. */
  stamp: number;
  sequence: number;
  lost: number;
  /** Since the report before, from 0 to 1. */
  lostShare: number;
}

interface Arrival {
  /** Any stream of the connection. */
  ssrc: number;
  first: number;
  /** In ms. A packet that has not come is a hole. */
  times: number[];
  /** Of the reports before. */
  count: number;
}

const SENDER_REPORT = 200;
const PAYLOAD_FEEDBACK = 206;
const PICTURE_LOSS = 1;
const OWN_SSRC = 1;
const ARRIVAL_EPOCH_MS = 64;
const ARRIVAL_TICKS_PER_MS = 4;

export function isControl(bytes: Buffer): boolean {
  const type = bytes[1] ?? 0;
  return type >= 200 && type <= 207;
}

export function* controlParts(bytes: Buffer): Generator<ControlPart> {
  for (let at = 0; at + 12 <= bytes.length; at += 4 + 4 * bytes.readUInt16BE(at + 2)) {
    const [format, type] = [bytes.readUInt8(at) & 31, bytes.readUInt8(at + 1)];
    if (type === SENDER_REPORT) {
      yield { kind: "sender-report", ssrc: bytes.readUInt32BE(at + 4), stamp: bytes.readUInt32BE(at + 10) };
    } else if (type === PAYLOAD_FEEDBACK && format === PICTURE_LOSS) {
      yield { kind: "key-frame-request", ssrc: bytes.readUInt32BE(at + 8) };
    }
  }
}

export function keyFrameRequest(ssrc: number): Buffer {
  return words(0x81ce0002, OWN_SSRC, ssrc);
}

export function receiverReport({ ssrc, stamp, sequence, lost, lostShare }: Reception): Buffer {
  const loss = Math.min(255, Math.round(lostShare * 256)) * 2 ** 24 + Math.min(lost, 0x7fffff);
  return words(0x81c90007, OWN_SSRC, ssrc, loss, sequence, 0, stamp, 0);
}

/** Tells when each of a connection's packets came, `first` being the number of the first of them. */
export function arrivalReport({ ssrc, first, times, count }: Arrival): Buffer {
  const halves: number[] = [];
  for (let at = 0; at < times.length; at += 7) {
    let statuses = 0b11 << 14;
    for (let index = 0; index < 7; index++) if (at + index in times) statuses |= 0b10 << (12 - 2 * index);
    halves.push(statuses);
  }
  const epoch = Math.floor((times.at(-1) ?? 0) / ARRIVAL_EPOCH_MS);
  let told = epoch * ARRIVAL_EPOCH_MS * ARRIVAL_TICKS_PER_MS;
  // This passes over the holes.
  times.forEach((time) => {
    const ticks = Math.round(time * ARRIVAL_TICKS_PER_MS);
    halves.push(ticks - told);
    told = ticks;
  });
  const isPadded = halves.length % 2 === 1;
  if (isPadded) halves.push(2);

  const body = Buffer.alloc(2 * halves.length);
  halves.forEach((half, index) => body.writeUInt16BE(half & 0xffff, 2 * index));
  const head = (isPadded ? 0xafcd0000 : 0x8fcd0000) + 4 + halves.length / 2;
  const since = (epoch & 0xffffff) * 256 + (count & 0xff);
  return Buffer.concat([words(head, OWN_SSRC, ssrc, first * 2 ** 16 + times.length, since), body]);
}

function words(...values: number[]): Buffer {
  const bytes = Buffer.alloc(4 * values.length);
  values.forEach((value, index) => bytes.writeUInt32BE(value, 4 * index));
  return bytes;
}
