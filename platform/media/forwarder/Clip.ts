/*
 * Plays a video file into a member's track as if it were live. The constructor cuts the whole file
 * into frames in memory, and a timer then writes one frame per tick as a run of packets, until
 * stop ends it.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { TrackSource } from "@livekit/protocol";
import { CODECS } from "./codecs.ts";
import type { Member } from "./Member.ts";
import { Track } from "./Track.ts";

const FILE_HEADER_BYTES = 32;
const FRAME_HEADER_BYTES = 12;
const PACKET_BYTES = 1100;
const STARTS_FRAME = 16;

/** A VP8 file in the IVF container, played in a loop. Its first frame is its only key frame. */
export class Clip {
  readonly track: Track;
  readonly #frames: Buffer[] = [];
  readonly #timer: NodeJS.Timeout;
  #next = 0;
  #sequence = 0;

  constructor(owner: Member, source: TrackSource, fileName: string) {
    const file = readFileSync(join(import.meta.dirname, "clips", fileName));
    for (let at = FILE_HEADER_BYTES; at < file.length;) {
      const start = at + FRAME_HEADER_BYTES;
      // A frame header begins with the length of the data after it. With a header at 32 and a
      // length of 500, the data runs from 44 to 544, where the next header starts.
      at = start + file.readUInt32LE(at);
      this.#frames.push(file.subarray(start, at));
    }
    const [width, height, framesPerSecond] = [file.readUInt16LE(12), file.readUInt16LE(14), file.readUInt32LE(16)];
    // The callback rewinds the clip, which is the only way to come to a key frame before the loop
    // does.
    this.track = new Track(owner, "vp8", { source, width, height }, () => (this.#next = 0));
    this.#timer = setInterval(() => this.#playFrame(), 1000 / framesPerSecond);
  }

  stop(): void {
    clearInterval(this.#timer);
  }

  #playFrame(): void {
    const frame = this.#frames[this.#next++ % this.#frames.length];
    const time = Math.round(performance.now() * CODECS.vp8.ticksPerMs);
    // A frame of 2500 bytes leaves as pieces of 1100, 1100 and 300. The first alone carries the
    // start mark, and the last alone ends the frame.
    for (let at = 0; frame && at < frame.length; at += PACKET_BYTES) {
      const payload = Buffer.concat([Buffer.of(at === 0 ? STARTS_FRAME : 0), frame.subarray(at, at + PACKET_BYTES)]);
      this.track.write(0, { sequence: ++this.#sequence, time, endsFrame: at + PACKET_BYTES >= frame.length, payload });
    }
  }
}
