import { TrackInfo, TrackType, type UpdateTrackSettings, VideoQuality } from "@livekit/protocol";
import { type Codec, CODECS } from "./codecs.ts";
import type { MediaPacket } from "./mediaPackets.ts";
import type { Member } from "./Member.ts";
import { newSid } from "./signals.ts";

/** A track on its way to one member. Layers are 0 to 2, the smallest first. */
export interface Outlet {
  wishes?: UpdateTrackSettings;
  /** The layer that it should carry, if any, and the one that it does. */
  wanted?: number;
  current?: number;
  /** What is written does not arrive yet. */
  isClosed?(): boolean;
  write(layer: number, packet: MediaPacket): void;
}

type TrackDetails = Partial<Pick<TrackInfo, "name" | "source" | "muted" | "width" | "height" | "layers">>;

const QUALITIES = [VideoQuality.LOW, VideoQuality.MEDIUM, VideoQuality.HIGH];
const KEY_FRAME_SPACING_MS = 300;
const LAYER_SILENCE_MS = 1500;
const DEMAND_REPEAT_MS = 3000;

export class Track {
  readonly owner: Member;
  readonly codec: Codec;
  readonly info: TrackInfo;
  readonly outlets = new Map<Member, Outlet>();
  packets = 0;
  readonly #sendKeyFrame: ((layer: number) => void) | undefined;
  readonly #seenAt: number[] = [];
  readonly #askedAt: number[] = [];
  #demand = { highest: -1, toldAt: 0 };

  constructor(owner: Member, codec: Codec, details: TrackDetails, sendKeyFrame?: (layer: number) => void) {
    const type = codec === "opus" ? TrackType.AUDIO : TrackType.VIDEO;
    this.owner = owner;
    this.codec = codec;
    this.info = new TrackInfo({ ...details, type, sid: newSid("TR"), mimeType: CODECS[codec].mime });
    this.#sendKeyFrame = sendKeyFrame;
  }

  write(layer: number, packet: MediaPacket): void {
    this.packets += 1;
    // A page pads its sending with empty packets, also on a layer that it has stopped.
    if (packet.payload.length > 0) this.#seenAt[layer] = performance.now();
    if (packet.level && !this.info.muted) this.owner.speak(packet.level);
    for (const outlet of this.outlets.values()) {
      // A page goes on sending silence. To those who receive, the gap must not look like loss.
      if (this.info.muted) outlet.current = undefined;
      else outlet.write(layer, packet);
    }
  }

  askKeyFrame(layer: number | undefined): void {
    if (layer === undefined || this.codec === "opus") return;
    if (performance.now() - (this.#askedAt[layer] ?? -Infinity) < KEY_FRAME_SPACING_MS) return;
    this.#askedAt[layer] = performance.now();
    this.#sendKeyFrame?.(layer);
  }

  /** Gives each viewer the smallest layer that fills its element, and lets the owner pause the larger ones. */
  chooseLayers(): void {
    let highest = 0;
    for (const outlet of this.outlets.values()) {
      if (outlet.wishes?.disabled) {
        outlet.wanted = undefined;
        continue;
      }
      const best = this.#fittingLayer(outlet.wishes);
      highest = Math.max(highest, best);
      outlet.wanted = this.#flowingLayer(best) ?? outlet.current ?? best;
      if (outlet.wanted !== outlet.current && !outlet.isClosed?.()) this.askKeyFrame(outlet.wanted);
    }
    if (this.info.layers.length > 1 && this.packets > 0) this.#tellDemand(highest);
  }

  #fittingLayer(wishes: UpdateTrackSettings | undefined): number {
    const { layers } = this.info;
    const fitting = wishes?.height
      ? layers.filter(({ height }) => height < wishes.height * 0.9).length
      : (wishes?.quality ?? VideoQuality.HIGH);
    return Math.max(0, Math.min(fitting, layers.length - 1));
  }

  /** A busy page stops sending its top layer without a word. */
  #flowingLayer(atMost: number): number | undefined {
    const since = performance.now() - LAYER_SILENCE_MS;
    const layer = this.#seenAt.findLastIndex((seenAt, index) => index <= atMost && seenAt > since);
    return layer < 0 ? undefined : layer;
  }

  /** Said again now and then: the page drops it if it comes before the publishing has ended. */
  #tellDemand(highest: number): void {
    if (highest === this.#demand.highest && performance.now() - this.#demand.toldAt < DEMAND_REPEAT_MS) return;
    this.#demand = { highest, toldAt: performance.now() };
    const qualities = QUALITIES.map((quality) => ({ quality, enabled: quality <= highest }));
    const value = { trackSid: this.info.sid, subscribedCodecs: [{ codec: this.codec, qualities }] };
    this.owner.send({ case: "subscribedQualityUpdate", value });
  }
}
