/*
 * Takes in what one page publishes and writes it to tracks. A track is first announced under the
 * page's own id, then placed in a section by an offer, and then the first packets that name this
 * section tie their SSRC to the track and a layer. After that the SSRC alone leads a packet to its
 * stream, which counts it and passes it to the track. The same counts answer the page's sender
 * reports.
 */
import {
  type AddTrackRequest,
  type MuteTrackRequest,
  RequestResponse_Reason,
  type SessionDescription,
  TrackType,
} from "@livekit/protocol";
import { Arrivals } from "./Arrivals.ts";
import type { Codec } from "./codecs.ts";
import { controlParts, isControl, keyFrameRequest, receiverReport } from "./controlPackets.ts";
import { type ChannelLabel, Link } from "./Link.ts";
import { type ReceivedPacket, readPacket, stepsFrom, withoutPictureNumbers } from "./mediaPackets.ts";
import type { PageMember } from "./PageMember.ts";
import { answerSection, extensionNumbers, type OfferedSection, offeredSections } from "./sdp.ts";
import { Track } from "./Track.ts";

/** One layer of a track, as the page sends it. */
interface Stream {
  track: Track;
  layer: number;
  firstSequence: number;
  /** Goes on counting where the packets' own 16 bits wrap. */
  sequence: number;
  /**
   * Late and repeated packets count too, so this can exceed the number expected.
   */
  received: number;
  atLastReport: { expected: number; lost: number };
}

const LAYER_NAMES = ["q", "h", "f"];
/** In dB below full scale: what is quieter is not speech. */
const QUIET = 45;

/** What a page sends. */
export class Uplink {
  /** When media came last. */
  heardAt = 0;
  readonly #page: PageMember;
  readonly #onData: (label: ChannelLabel, bytes: Uint8Array) => void;
  /** By the page's own id: announced, but not yet in an offer. */
  readonly #expected = new Map<string, Track>();
  /** By the id of their section, also once they are off the air. */
  readonly #placed = new Map<string, Track>();
  readonly #streams = new Map<number, Stream>();
  readonly #arrivals = new Arrivals();
  /**
   * Replaced with each offer, since the offer decides under which number a packet carries an
   * extension.
   */
  #extensions = new Map<string, number>();
  #link: Link | undefined;

  constructor(page: PageMember, onData: (label: ChannelLabel, bytes: Uint8Array) => void) {
    this.#page = page;
    this.#onData = onData;
  }

  expect(request: AddTrackRequest): void {
    const { cid, type, name, source, muted, width, height, layers, simulcastCodecs } = request;
    if (!this.#page.permissions.canPublish) {
      const refusal = { reason: RequestResponse_Reason.NOT_ALLOWED, message: "no permission to publish" };
      const value = { ...refusal, request: { case: "addTrack" as const, value: request } };
      return this.#page.send({ case: "requestResponse", value });
    }
    // The first entry alone decides, and an empty list means vp8.
    const videoCodec: Codec = simulcastCodecs[0]?.codec === "h264" ? "h264" : "vp8";
    const codec = type === TrackType.AUDIO ? "opus" : videoCodec;
    // The streams are searched when a key frame is asked for, because no SSRC is known yet when
    // the track is announced.
    const track = new Track(this.#page, codec, { name, source, muted, width, height, layers }, (layer) => {
      for (const [ssrc, stream] of this.#streams) {
        if (stream.track === track && stream.layer === layer) this.#link?.sendPacket(keyFrameRequest(ssrc));
      }
    });
    this.#expected.set(cid, track);
    this.#page.send({ case: "trackPublished", value: { cid, track: track.info } });
  }

  setMuted({ sid, muted }: MuteTrackRequest): void {
    // A page can mute a track that it has announced but not yet offered, so both places are
    // searched.
    for (const { info } of [...this.#expected.values(), ...this.#page.tracks]) if (info.sid === sid) info.muted = muted;
    this.#page.announce();
  }

  async answer({ sdp, id }: SessionDescription): Promise<void> {
    // The first offer creates the link and later ones reuse it, bringing only new extension
    // numbers and sections.
    this.#link ??= new Link({ offer: sdp, onPacket: (bytes) => this.#receive(bytes), onData: this.#onData });
    await this.#link.ready;
    // The page may have left during the wait. Then nothing is published or answered.
    if (!this.#page.isPresent) return;
    this.#extensions = extensionNumbers(sdp);
    // This does more than translate: #follow publishes and unpublishes tracks on the way, before
    // the answer is sent.
    const sections = offeredSections(sdp).map((section) => answerSection(section, this.#follow(section)?.codec));
    this.#page.send({ case: "answer", value: { type: "answer", id, sdp: this.#link.describe(sections) } });
  }

  close(): void {
    this.#link?.close();
  }

  /** Publishing ends with an offer, and unpublishing has no other sign than a section that no longer sends. */
  #follow({ mid, text, sends, trackId }: OfferedSection): Track | undefined {
    const placed = this.#placed.get(mid);
    if (placed && !sends) this.#page.unpublish(placed);
    const isTaken = placed !== undefined && this.#page.tracks.has(placed);
    // A browser renames a track that it sends a second time, so a new section also takes one that is of its kind.
    const ofKind = [...this.#expected].find(([, { codec }]) => (codec === "opus") === text.startsWith("m=audio"));
    // A section seen before must name an announced track by its id. A new one with an unknown id
    // takes the first announced track of its kind, so an audio section gets the first opus track.
    const id = placed || this.#expected.has(trackId) ? trackId : (ofKind?.[0] ?? "");
    const track = sends && !isTaken ? this.#expected.get(id) : undefined;
    // The former track is returned even when it is off the air, so that the answer still has a
    // codec for the section.
    if (!track || !this.#page.permissions.canPublish) return placed;
    // When a section is used again, the SSRCs of its former track are forgotten and can be tied to
    // the new one.
    for (const [ssrc, stream] of this.#streams) if (stream.track === placed) this.#streams.delete(ssrc);
    this.#expected.delete(id);
    this.#placed.set(mid, track);
    track.info.mid = mid;
    this.#page.publish(track);
    return track;
  }

  #receive(bytes: Buffer): void {
    if (isControl(bytes)) return this.#report(bytes);
    // Dropped before anything is counted, so the reports to the page show it as loss.
    if (this.#page.losesPacket()) return;
    this.heardAt = performance.now();
    const packet = readPacket(bytes);
    this.#reportArrival(packet);
    const stream = this.#streams.get(packet.ssrc) ?? this.#beginStream(packet);
    if (!stream || !this.#page.tracks.has(stream.track)) return;
    // A late packet must not move the count back. From 65535 to a packet numbered 0 is one step,
    // which gives 65536.
    stream.sequence += Math.max(0, stepsFrom(stream.sequence, packet.sequence));
    stream.received += 1;
    const { track, layer } = stream;
    if (track.codec === "vp8") packet.payload = withoutPictureNumbers(packet.payload);
    if (track.codec === "opus") {
      // The lower seven bits hold the level, and a missing extension counts as silence. A value of
      // 20 gives 10 ** -1 = 0.1, while 45 or more leaves the level unset.
      const quietness = (this.#extension(packet, "ssrc-audio-level")?.[0] ?? 127) & 127;
      if (quietness < QUIET) packet.level = 10 ** (-quietness / 20);
    }
    track.write(layer, packet);
  }

  #reportArrival(packet: ReceivedPacket): void {
    const number = this.#extension(packet, "draft-holmer-rmcat-transport-wide-cc-extensions-01");
    const sent = this.#extension(packet, "abs-send-time");
    if (!number || !sent) return;
    const report = this.#arrivals.add(packet.ssrc, number.readUInt16BE(), sent.readUIntBE(0, 3));
    if (report) this.#link?.sendPacket(report);
  }

  /** Only the first packets of a stream name its section and layer. */
  #beginStream(packet: ReceivedPacket): Stream | undefined {
    // A packet that names no placed section leaves no trace here, so the next one of its SSRC
    // tries again.
    const track = this.#placed.get(this.#extension(packet, "mid")?.toString() ?? "");
    if (!track) return undefined;
    const layer = Math.max(0, LAYER_NAMES.indexOf(this.#extension(packet, "rtp-stream-id")?.toString() ?? ""));
    const { ssrc, sequence } = packet;
    const atLastReport = { expected: 0, lost: 0 };
    // Nothing is received yet, because #receive counts this first packet itself.
    const stream = { track, layer, firstSequence: sequence, sequence, received: 0, atLastReport };
    this.#streams.set(ssrc, stream);
    return stream;
  }

  #extension(packet: ReceivedPacket, name: string): Buffer | undefined {
    return packet.extensions.get(this.#extensions.get(name) ?? 0);
  }

  /** Each sender report is answered at once, which gives the page its loss and its round-trip time. */
  #report(bytes: Buffer): void {
    for (const part of controlParts(bytes)) {
      const stream = this.#streams.get(part.ssrc);
      if (part.kind !== "sender-report" || !stream) continue;
      const { sequence, firstSequence, received, atLastReport: before } = stream;
      const expected = sequence - firstSequence + 1;
      // With packets 100 to 199 expected and 95 received, 5 are lost. If the report before had 50
      // expected and 2 lost, the share is 3 / 50 = 0.06. The total never falls, so late packets
      // cannot make the share negative.
      const lost = Math.max(before.lost, expected - received);
      const lostShare = (lost - before.lost) / Math.max(1, expected - before.expected);
      stream.atLastReport = { expected, lost };
      this.#link?.sendPacket(receiverReport({ ssrc: part.ssrc, stamp: part.stamp, sequence, lost, lostShare }));
    }
  }
}
