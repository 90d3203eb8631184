/*
 * Brings the tracks of other members to one page over a single link, and offers the page a new
 * description whenever the set of tracks changes. Each track fills a slot, which stands for one
 * section of the offer, and its packets pass through an outlet made for this page. Key frame
 * requests come back over the same link and find their track by ssrc. Offers go out one at a time,
 * and none before open has made the link.
 */
import type { UpdateTrackSettings } from "@livekit/protocol";
import { controlParts, isControl } from "./controlPackets.ts";
import { type ChannelLabel, Link } from "./Link.ts";
import { PageOutlet } from "./PageOutlet.ts";
import type { PageMember } from "./PageMember.ts";
import { offerSections, type Slot } from "./sdp.ts";
import type { Track } from "./Track.ts";

interface TrackSlot extends Slot {
  track?: Track;
  /** A section is used again only once the page has seen it empty. */
  isFree?: boolean;
}

/** What a page receives. */
export class Downlink {
  readonly #page: PageMember;
  readonly #slots: TrackSlot[] = [];
  /** By track id. They may come before the subscription, and outlast it. */
  readonly #wishes = new Map<string, UpdateTrackSettings>();
  #link: Link | undefined;
  #offerId = 0;
  /**
   * "outdated" means that the slots changed while an offer was out. However many changes there
   * were, one further offer after the answer covers them all.
   */
  #offer: "answered" | "open" | "outdated" = "answered";

  constructor(page: PageMember) {
    this.#page = page;
  }

  open(): Promise<void> {
    this.#link = new Link({
      onOpen: () => this.#slots.forEach(({ track }) => track?.chooseLayers()),
      onPacket: (bytes) => this.#heedFeedback(bytes),
    });
    return this.#link.ready;
  }

  add(track: Track): void {
    if (track.outlets.has(this.#page)) return;
    const { codec, owner, info } = track;
    const send = (packet: Buffer) => {
      if (!this.#page.losesPacket()) this.#link?.sendPacket(packet);
    };
    const outlet = new PageOutlet(codec, () => !this.#link?.isOpen, send);
    outlet.wishes = this.#wishes.get(info.sid);
    track.outlets.set(this.#page, outlet);
    const free = this.#slots.findIndex((slot) => slot.isFree && slot.codec === codec);
    // The page finds the publication by this stream id.
    const stream = { id: `${owner.sid}|${info.sid}`, trackId: info.sid, ssrc: outlet.ssrc };
    // Sections are matched by their position from one offer to the next, so a slot never moves: a
    // track takes over a free one of its codec or goes to the end.
    this.#slots[free < 0 ? this.#slots.length : free] = { codec, track, stream };
    this.negotiate();
  }

  remove(track: Track): void {
    if (!track.outlets.delete(this.#page)) return;
    // The slot stays in its place, empty and not yet free. Removing the entry would shift every
    // section behind it.
    this.#slots[this.#slots.findIndex((slot) => slot.track === track)] = { codec: track.codec };
    this.negotiate();
  }

  setWishes(wishes: UpdateTrackSettings): void {
    for (const sid of wishes.trackSids) this.#wishes.set(sid, wishes);
    for (const { track } of this.#slots) {
      const outlet = track?.outlets.get(this.#page);
      if (track && outlet) outlet.wishes = this.#wishes.get(track.info.sid);
    }
  }

  negotiate(): void {
    // Without a link the slots are only gathered, and go into the first offer made after open.
    if (!this.#link) return;
    if (this.#offer !== "answered") return void (this.#offer = "outdated");
    this.#offer = "open";
    // A section that goes out empty in this offer can be filled for the next. One emptied while an
    // offer is open has to wait until the following offer has shown it so.
    for (const slot of this.#slots) slot.isFree = !slot.track;
    const sdp = this.#link.describe(offerSections(this.#slots));
    this.#page.send({ case: "offer", value: { type: "offer", id: ++this.#offerId, sdp } });
  }

  acceptAnswer(sdp: string): void {
    this.#link?.acceptAnswer(sdp);
    const isOutdated = this.#offer === "outdated";
    this.#offer = "answered";
    if (isOutdated) this.negotiate();
  }

  sendData(label: ChannelLabel, bytes: Uint8Array): void {
    this.#link?.sendData(label, bytes);
  }

  close(): void {
    this.#link?.close();
  }

  #heedFeedback(bytes: Buffer): void {
    if (!isControl(bytes)) return;
    for (const { kind, ssrc } of controlParts(bytes)) {
      const track = this.#slots.find(({ stream }) => stream?.ssrc === ssrc)?.track;
      if (kind === "key-frame-request") track?.askKeyFrame(track.outlets.get(this.#page)?.wanted);
    }
  }
}
