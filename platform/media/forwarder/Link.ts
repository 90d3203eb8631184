import { type DataChannel, PeerConnection, type Track, Video } from "node-datachannel";
import { isOneOf } from "../../../shared/untrusted.ts";
import { describe, forEngine, type Section, transportLines } from "./sdp.ts";

const CHANNEL_LABELS = ["_reliable", "_lossy"] as const;

export type ChannelLabel = (typeof CHANNEL_LABELS)[number];

interface LinkOptions {
  /** With an offer it is the connection on which a page sends, without one the one on which it receives. */
  offer?: string;
  /** From now on packets arrive. */
  onOpen?(): void;
  onPacket(bytes: Buffer): void;
  onData?(label: ChannelLabel, bytes: Uint8Array): void;
}

/**
 * One connection to a page. The engine does ICE, DTLS, SRTP and the data channels, and nothing else: it is told of a
 * single track, so it hands over every packet and sends any.
 */
export class Link {
  /** Settles when the link can be described. */
  readonly ready: Promise<void>;
  // The page's candidates are never used: it calls us, so it does not matter that it hides its addresses.
  readonly #peer = new PeerConnection("", { iceServers: [], bindAddress: "127.0.0.1", disableAutoNegotiation: true });
  readonly #track: Track;
  readonly #channels = new Map<string, DataChannel>();
  readonly #unsent: Uint8Array[] = [];
  #transport: string[] = [];
  #closed = false;

  constructor({ offer, onOpen, onPacket, onData }: LinkOptions) {
    const peer = this.#peer;
    this.ready = new Promise((resolve) => {
      peer.onGatheringStateChange((state) => {
        if (state !== "complete") return;
        if (!this.#closed) this.#transport = transportLines(peer.localDescription()?.sdp ?? "");
        resolve();
      });
    });
    this.#track = peer.addTrack(new Video("media", "SendRecv"));
    this.#track.onOpen(() => this.#take(() => onOpen?.()));
    this.#track.onMessage((bytes) => this.#take(() => onPacket(bytes)));
    peer.onDataChannel((channel) => {
      const label = channel.getLabel();
      this.#channels.set(label, channel);
      if (!isOneOf(CHANNEL_LABELS, label)) return;
      channel.onMessage((bytes) => {
        if (typeof bytes !== "string") this.#take(() => onData?.(label, new Uint8Array(bytes)));
      });
    });
    if (offer) peer.setRemoteDescription(forEngine(offer), "offer");
    else this.#openChannels();
    peer.setLocalDescription(offer ? "answer" : "offer");
  }

  get isOpen(): boolean {
    return !this.#closed && this.#track.isOpen();
  }

  describe(sections: Section[]): string {
    return describe(sections, this.#transport);
  }

  /** Only the first answer says anything that the engine needs. */
  acceptAnswer(sdp: string): void {
    if (!this.#closed && !this.#peer.remoteDescription()) this.#peer.setRemoteDescription(forEngine(sdp), "answer");
  }

  sendPacket(bytes: Buffer): void {
    this.#send(this.#track, bytes);
  }

  sendData(label: ChannelLabel, bytes: Uint8Array): void {
    const channel = this.#channels.get(label);
    if (this.#closed || !channel) return;
    if (channel.isOpen()) this.#send(channel, Buffer.from(bytes));
    else if (label === "_reliable") this.#unsent.push(bytes);
  }

  close(): void {
    if (this.#closed) return;
    this.#closed = true;
    for (const part of [this.#track, ...this.#channels.values(), this.#peer]) part.close();
  }

  #openChannels(): void {
    const reliable = this.#peer.createDataChannel("_reliable");
    reliable.onOpen(() => this.#unsent.splice(0).forEach((bytes) => this.sendData("_reliable", bytes)));
    this.#channels.set("_reliable", reliable);
    this.#channels.set("_lossy", this.#peer.createDataChannel("_lossy", { unordered: true, maxRetransmits: 0 }));
  }

  #send(way: Track | DataChannel, bytes: Buffer): void {
    try {
      if (!this.#closed && way.isOpen()) way.sendMessageBinary(bytes);
    } catch {
      // The engine closes on a thread of its own, so the way may be gone a moment after it was open.
    }
  }

  /** One malformed packet must not end everyone's calls. */
  #take(handle: () => void): void {
    try {
      if (!this.#closed) handle();
    } catch (error) {
      console.error("The media server could not read a packet", error);
    }
  }
}
