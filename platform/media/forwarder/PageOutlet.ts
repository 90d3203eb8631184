/*
 * Renumbers the packets of one track so that its page sees a single stream while the layers behind
 * it change. The wanted layer is set from outside, and write switches to it when one of its key
 * frames starts; until then the current layer flows on. The last numbers sent give the shift that
 * joins the new layer to the old.
 */
import { randomInt } from "node:crypto";
import type { UpdateTrackSettings } from "@livekit/protocol";
import { type Codec, CODECS } from "./codecs.ts";
import { type MediaPacket, startsKeyFrame, writePacket } from "./mediaPackets.ts";
import type { Outlet } from "./Track.ts";

/** One track on its way to one page: an unbroken stream, whichever layer feeds it. */
export class PageOutlet implements Outlet {
  readonly ssrc = randomInt(1, 2 ** 31);
  wishes?: UpdateTrackSettings;
  wanted?: number;
  current?: number;
  readonly #codec: Codec;
  readonly isClosed: () => boolean;
  readonly #send: (packet: Buffer) => void;
  #sent = { sequence: 0, time: 0, at: performance.now() };
  #shift = { sequence: 0, time: 0 };

  constructor(codec: Codec, isClosed: () => boolean, send: (packet: Buffer) => void) {
    this.#codec = codec;
    this.isClosed = isClosed;
    this.#send = send;
  }

  write(layer: number, packet: MediaPacket): void {
    // With no layer wanted nothing passes, and coming back takes a fresh start, even on the same
    // layer.
    if (this.wanted === undefined) this.current = undefined;
    // A page that missed the key frame would have to ask for another, and they are spaced.
    if (this.isClosed()) return;
    if (layer === this.wanted && layer !== this.current && startsKeyFrame(this.#codec, packet.payload)) {
      this.#goOnFrom(packet);
      this.current = layer;
    }
    if (layer !== this.current) return;
    // The mask wraps the sum to 16 bits, also when the shift is negative.
    const sequence = (packet.sequence + this.#shift.sequence) & 0xffff;
    const time = (packet.time + this.#shift.time) >>> 0;
    this.#sent = { sequence, time, at: performance.now() };
    this.#send(writePacket(this.#codec, this.ssrc, { ...packet, sequence, time }));
  }

  #goOnFrom({ sequence, time }: MediaPacket): void {
    const pause = Math.ceil((performance.now() - this.#sent.at) * CODECS[this.#codec].ticksPerMs);
    // If 500 went out last and the key frame comes as 9000, the shift is -8499 and it leaves as
    // 501. A pause of 20 ms at 90 ticks per ms moves the time on by 1800.
    this.#shift = { sequence: this.#sent.sequence + 1 - sequence, time: this.#sent.time + pause - time };
  }
}
